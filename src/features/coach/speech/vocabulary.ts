/** Where a coach speaks, with the server's name for it. */
export const coachScenes = {
  home: 'HOME',
  learning: 'LEARNING',
  puzzlePath: 'PUZZLE_PATH',
  puzzlePlay: 'PUZZLE_PLAY',
  gameReview: 'GAME_REVIEW',
  aiGame: 'AI_GAME',
} as const

export type CoachScene = keyof typeof coachScenes

export const coachExpressions = [
  'idle',
  'greeting',
  'angry',
  'bored',
  'concerned',
  'disappointed',
  'happy',
  'impressed',
  'sad',
  'surprised',
  'thinking',
  'unsure',
  'shocked',
] as const

export type CoachExpression = (typeof coachExpressions)[number]

interface EventForm {
  /** As lines name it; two events may share their lines. */
  readonly wireName: string
  readonly expression: CoachExpression
}

/** What a coach reacts to, with the face that belongs to it. */
export const coachEvents = {
  greeting: { wireName: 'greeting', expression: 'greeting' },
  dailyGoal: { wireName: 'dailyGoal', expression: 'impressed' },
  streakReminder: { wireName: 'streakReminder', expression: 'impressed' },
  stepCleared: { wireName: 'stepCleared', expression: 'happy' },
  streak: { wireName: 'streak', expression: 'impressed' },
  tierUp: { wireName: 'tierUp', expression: 'surprised' },
  switchCoach: { wireName: 'switchCoach', expression: 'greeting' },
  segmentStarted: { wireName: 'segmentStart', expression: 'thinking' },
  interactionIdle: { wireName: 'interactionIdle', expression: 'idle' },
  puzzleStarted: { wireName: 'puzzleStart', expression: 'thinking' },
  answerCorrect: { wireName: 'correct', expression: 'happy' },
  wrongMove: { wireName: 'incorrect', expression: 'concerned' },
  illegalMove: { wireName: 'invalidMove', expression: 'concerned' },
  hintRequested: { wireName: 'hint', expression: 'thinking' },
  retry: { wireName: 'retry', expression: 'concerned' },
  solvedPerfect: { wireName: 'puzzleComplete', expression: 'happy' },
  solvedWithMistakes: { wireName: 'puzzleComplete', expression: 'happy' },
  solutionRevealed: { wireName: 'solutionReveal', expression: 'impressed' },
  reviewStarted: { wireName: 'reviewStart', expression: 'thinking' },
  keyMoveSelected: { wireName: 'keyMove', expression: 'thinking' },
  reviewCompleted: { wireName: 'reviewComplete', expression: 'impressed' },
  gameStarted: { wireName: 'gameStart', expression: 'thinking' },
  userMove: { wireName: 'userMove', expression: 'thinking' },
  aiMove: { wireName: 'aiMove', expression: 'thinking' },
  gameCompleted: { wireName: 'gameComplete', expression: 'happy' },
  lessonStarted: { wireName: 'lessonStart', expression: 'thinking' },
  lessonCompleted: { wireName: 'lessonComplete', expression: 'happy' },
} as const satisfies Record<string, EventForm>

export type CoachEvent = keyof typeof coachEvents

export function defaultExpressionForEvent(wireName: string): CoachExpression {
  return Object.values(coachEvents).find((event) => event.wireName === wireName)?.expression ?? 'idle'
}

export function expressionFromName(name: unknown): CoachExpression | undefined {
  return coachExpressions.find((expression) => expression === name)
}

/** A line ready to be said. */
export interface CoachUtterance {
  readonly text: string
  readonly expression: CoachExpression
  /** The recording: "asset:" and a path of the app, or an address. */
  readonly audioSource?: string | undefined
}

/** What the app may know an event by: something it did itself, judged itself, or was told by the server. */
export type CoachFactAuthority =
  'clientLifecycle' | 'localEvaluation' | 'acceptedBusinessState' | 'committedServerResult'
