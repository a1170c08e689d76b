import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { CoachEvent } from '#features/coach/speech/vocabulary.ts'
import type { PuzzleCoachStatus } from './puzzle-course-coach.ts'

/** What coaches have lines of their own for. */
const praises: Partial<Readonly<Record<PuzzleCoachStatus, CoachEvent>>> = {
  correct: 'solvedPerfect',
  recovered: 'solvedWithMistakes',
  assisted: 'solvedWithMistakes',
}

/** What they hear of the rest, which the app says in its own words. */
const reactions: Partial<Readonly<Record<PuzzleCoachStatus, CoachEvent>>> = {
  correct: 'answerCorrect',
  recovered: 'answerCorrect',
  assisted: 'answerCorrect',
  streak: 'answerCorrect',
  completed: 'lessonCompleted',
  revealed: 'solutionRevealed',
  hint: 'hintRequested',
  retry: 'retry',
  wrong: 'wrongMove',
  wrongRestart: 'wrongMove',
  help: 'wrongMove',
  idle: 'interactionIdle',
}

/**
 * Lets the player's coach hear how it goes in a set of puzzles, and answers with what is said to it: the puzzle's own words,
 * else those of the coach, if there are any.
 */
export function commentOn(
  speech: CoachSpeechController,
  status: PuzzleCoachStatus,
  text: string,
  puzzle: string,
): string {
  const event = praises[status]
  if (text || !event) {
    speech.react(reactions[status] ?? 'segmentStarted')
    return text
  }
  const happening = { about: 'problem', event, problem: puzzle, task: '', usedHelp: status === 'assisted' } as const
  return speech.speakEvent(happening)?.text ?? ''
}
