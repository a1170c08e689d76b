import { observable, runInAction } from 'mobx'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import type { JsonMap } from '#core/json.ts'
import { en } from '#core/l10n/messages/en.ts'
import { sayIn } from '#core/l10n/say.ts'
import { Narrator } from '#core/narrator.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { TestLifecycle } from '#features/coach/speech/test-coach.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { type LessonCompletion, parseLearnCourse } from '../data/course.ts'
import { layoutLearnCourse } from '../data/course-layout.ts'
import type { FinishedLesson } from '../data/learn-repository.ts'
import { LearningProgressStore } from '../data/progress.ts'
import { lessonReadingTime } from './coach-pages.ts'
import { type LessonHost, LessonPlayer } from './lesson-player.ts'
import { QuestionVoice } from './question-voice.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-05T10:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const board = { size: 5, stones: [] }
const move = (color: string, [col, row]: readonly number[], toNodeId: string, preferred = true) => ({
  id: `${toNodeId}-${col}-${row}`,
  evaluation: 'correct',
  preferred,
  toNodeId,
  move: { kind: 'play', color, point: { row, col } },
})
const end = (id: string, outcome: string) => ({ id, terminal: { outcome, reason: '' }, edges: [] })

const read = { id: 'read', board, body: 'Read this.' }
const watch = {
  id: 'watch',
  board,
  boardSequence: {
    playbackVersion: 2,
    frames: [
      { board, body: 'One.' },
      { board: { size: 5, stones: [{ x: 1, y: 1 }] }, body: 'Two.' },
    ],
    beats: [
      { beatId: 'a', frameIndex: 0, narration: 'One.' },
      { beatId: 'b', frameIndex: 1, narration: 'Two.' },
    ],
  },
}
const point = {
  id: 'point',
  board,
  question: { prompt: 'Where?', correctPoints: [{ x: 2, y: 2 }] },
  correctText: 'There.',
}
/** At the wrong point the opponent shows why. */
const deep = {
  id: 'deep',
  board,
  wrongText: 'Then White…',
  hintText: 'In the middle.',
  question: {
    prompt: 'And here?',
    answerGraph: {
      model: 'move-graph',
      rootNodeId: 'r',
      autoReplyPolicy: 'preferred-edge',
      nodes: [
        { id: 'r', actor: 'user', edges: [move('black', [2, 2], 'won'), move('black', [0, 0], 'lost', false)] },
        end('won', 'solved'),
        { id: 'lost', actor: 'auto', edges: [move('white', [1, 0], 'over')] },
        end('over', 'failed'),
      ],
    },
    answerRevealSequence: {
      intervalMs: 1000,
      frames: [{ board }, { board: { size: 5, stones: [{ x: 2, y: 2 }] }, body: 'So.' }],
    },
  },
}
const choose = {
  id: 'choose',
  board,
  question: {
    prompt: 'Who?',
    choices: [
      { id: 'a', text: 'Black', correct: true },
      { id: 'b', text: 'White' },
    ],
  },
}

const course = layoutLearnCourse(
  parseLearnCourse({
    lessons: ['first', 'second'].map((slug, index) => ({
      slug,
      sequence: index + 1,
      structure: { stageKey: 's', role: 'TEACHING', practice: { lessonSlug: `${slug}-more` } },
    })),
  }),
  '',
)

const told: LessonCompletion = { state: 'COMPLETED', nextSlug: 'second', newlyUnlockedPractice: [] }

function device() {
  const preferences = memoryPreferences()
  const files = memoryFiles()
  const lifecycle = new TestLifecycle()
  const speaker = observable({ coachId: 'mia' })
  const said: string[] = []
  const complete = vi.fn(async (_: FinishedLesson, onKept?: () => void): Promise<LessonCompletion | undefined> => {
    onKept?.()
    return told
  })
  const coach = {
    begin: async () => {},
    fit: async () => {},
    start: () => () => {},
    tell: (event: string) => void said.push(event),
    hush: () => {},
    endReminder: () => {},
    mute: () => {},
    isSpeaking: false,
  }
  const open = async (...segments: readonly JsonMap[]) => openFor({}, ...segments)
  const openFor = async (host: LessonHost, ...segments: readonly JsonMap[]) => {
    const lesson = readLessonContent({ slug: 'first', sections: [{ segments }] })
    const services = {
      learn: {
        loadLesson: async () => lesson,
        loadCourse: async () => course,
        prepareLesson: async () => {},
        complete,
      },
      progress: new LearningProgressStore(preferences, files, { playerId: 'ken' }),
      voice: new QuestionVoice(
        new Narrator(() => expect.unreachable(), { readingTime: lessonReadingTime }),
        () => speaker,
        'en',
        lifecycle,
      ),
      sounds: { play: () => {}, prewarm: () => {} },
      coach,
      help: { ask: async () => true },
      lifecycle,
      say: (what: unknown) => void said.push(`${what}`),
    }
    const player = new LessonPlayer('first', 'en', services, host)
    const stop = player.start()
    await vi.advanceTimersByTimeAsync(0)
    return { player, stop, says: () => sayIn(en, 'en', player.play!.caption), id: () => player.play?.step.id }
  }
  return { open, openFor, said, complete, lifecycle, speaker, coach }
}

test('what is read goes on by itself, board by board, and ends with the lesson', async () => {
  const { open, complete, speaker } = device()
  const { player, says } = await open(watch, read)
  const seen: string[] = []
  for (let second = 0; second < 14; second++) {
    const line = player.isFinished
      ? 'finished'
      : `${player.play?.frame ? player.play.board?.stones.length : '-'} ${says()}`
    if (seen.at(-1) !== line) seen.push(line)
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(seen).toEqual(['0 One.', '1 Two.', '- Read this.', 'finished'])
  expect(complete).toHaveBeenCalledWith({ slug: 'first', lastStep: 1 }, expect.any(Function))
  expect(player.onward).toMatchObject({ next: { path: '/learn/play/second' }, practiceSlug: 'first-more' })
  // Nobody reads on where another coach is chosen on the next page.
  runInAction(() => Object.assign(speaker, { coachId: 'ethan' }))
  expect(player.spoken).toBeUndefined()
})

test('moves that lead to a board are seen one by one while it is spoken of', async () => {
  const stones = [0, 1, 2, 3, 4].map((x) => ({ x, y: 0 }))
  const frames = [0, 1, 2, 3, 4, 5].map((count) => ({
    board: { size: 5, stones: stones.slice(0, count) },
    body: 'Go.',
  }))
  const beats = [0, 4, 5].map((frameIndex) => ({ beatId: `${frameIndex}`, frameIndex, narration: 'Go.' }))
  const { open, lifecycle } = device()
  const { player } = await open({ id: 'way', board, boardSequence: { playbackVersion: 2, frames, beats } }, read)
  const seen: (readonly [number, number])[] = []
  for (let time = 0; player.play?.step.id === 'way'; time += 100) {
    const { length } = player.play.board!.stones
    if (seen.at(-1)?.[0] !== length) seen.push([length, time])
    if (time === 3500) {
      lifecycle.become('paused')
      await vi.advanceTimersByTimeAsync(60_000)
      lifecycle.become('resumed')
    }
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(seen.map(([count]) => count)).toEqual([0, 1, 2, 3, 4, 5])
  const gaps = seen.slice(2).map(([, time], index) => time - seen[index + 1]![1])
  expect(Math.min(...gaps)).toBeGreaterThanOrEqual(600)
})

test('nothing goes on while the app is out of sight or something lies over the lesson', async () => {
  const { open, lifecycle } = device()
  const { player, id } = await open(read, watch)
  player.hold(true)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(id()).toBe('read')
  player.hold(false)
  lifecycle.become('paused')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(id()).toBe('read')
  lifecycle.become('resumed')
  // The rest of it is still to be read.
  await vi.advanceTimersByTimeAsync(2000)
  expect(id()).toBe('read')
  await vi.advanceTimersByTimeAsync(2000)
  expect(id()).toBe('watch')
})

test('a first slip is forgiven and shown the way; what is right goes on after it was read', async () => {
  const { open } = device()
  const { player, says, id } = await open(point, read, choose)
  expect(player.canAdvance).toBe(false)
  player.play!.tap(0, 0)
  expect(player.play!.question).toMatchObject({ wrongCount: 0, hint: { column: 2, row: 2 }, feedback: 'tryAgain' })
  player.play!.tap(1, 1)
  expect(player.play!.question!.wrongCount).toBe(1)
  player.play!.tap(2, 2)
  expect(says()).toBe('There.')
  expect(player.play!.question!.position!.stones).toHaveLength(1)
  expect([player.celebrationCount, player.isCleanSolve, player.canAdvance]).toEqual([1, false, true])
  await vi.advanceTimersByTimeAsync(2900)
  expect(id()).toBe('point')
  await vi.advanceTimersByTimeAsync(200)
  expect(id()).toBe('read')
})

test('found at the first try is only what was found at the first try', async () => {
  const { open } = device()
  const { player } = await open(point, deep)
  player.play!.tap(0, 0)
  player.play!.tap(2, 2)
  expect(player.isCleanSolve).toBe(false)
  player.next()
  player.play!.tap(2, 2)
  expect(player.isCleanSolve).toBe(true)
})

test('a wrong move is answered, and the next tap begins anew', async () => {
  const { open } = device()
  const { player, says } = await open(deep, read)
  player.play!.tap(0, 0)
  expect([says(), player.play!.question!.toPlay]).toEqual(['Then White…', null])
  await vi.advanceTimersByTimeAsync(450)
  expect(player.play!.question!.position!.stones).toHaveLength(2)
  expect(player.play!.question!.wrongCount).toBe(1)
  // Where the opponent has answered one may play, on one's own mistake not.
  player.play!.tap(0, 0)
  expect(player.play!.question!.position!.stones).toEqual([])
  player.play!.tap(0, 0)
  await vi.advanceTimersByTimeAsync(5000)
  expect([player.play!.question!.position!.stones, says()]).toEqual([[], 'Then White…'])
  player.play!.tap(2, 2)
  expect(player.play!.question!.position!.stones).toEqual([{ column: 2, row: 2, color: 'black' }])
  expect(player.play!.question!.isEarned).toBe(true)
  expect(player.walk.counts).toEqual({ independent: 1, withHints: 0, revealed: 0 })
})

test('help is counted, and an answer that was shown waits to be understood', async () => {
  const { open } = device()
  const { player, says, id } = await open(deep, choose, read)
  await player.hint()
  expect([says(), player.play!.question!.hint]).toEqual(['In the middle.', { column: 2, row: 2 }])
  player.play!.tap(2, 2)
  player.next()
  // Nothing is spent where there is no hint to give.
  expect(player.play!.question!.canHint).toBe(false)
  player.explain()
  expect(player.play!.question).toMatchObject({ choice: 'a', isClosed: true, isEarned: false })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(id()).toBe('choose')
  expect(player.walk.counts).toEqual({ independent: 0, withHints: 1, revealed: 1 })
})

test('the answer is played on the board until somebody has seen enough', async () => {
  const { open } = device()
  const { player, says } = await open(deep)
  player.explain()
  expect([player.play!.isExplaining, says()]).toEqual([true, 'And here?'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(says()).toBe('So.')
  player.explain()
  expect([player.play!.isExplaining, player.play!.question!.position!.stones.length]).toEqual([false, 1])
})

test('whoever has seen enough of an answer hears no more of it', async () => {
  const { open } = device()
  const { boardSequence } = watch
  const answerRevealSequence = { ...boardSequence, frames: deep.question.answerRevealSequence.frames }
  const { player } = await open({ ...deep, boardSequence, question: { ...deep.question, answerRevealSequence } })
  player.play!.tap(2, 2)
  player.explain()
  expect(player.play!.isExplaining).toBe(true)
  player.explain()
  await vi.advanceTimersByTimeAsync(5000)
  expect([player.play!.isExplaining, player.play!.clock.frame]).toEqual([false, -1])
})

test('moves can be tried, and leave the question as it was', async () => {
  const { open } = device()
  const { player, says } = await open(deep)
  player.toggleTryPlay()
  player.play!.tap(0, 0)
  player.play!.tap(1, 0)
  player.play!.tap(1, 0)
  expect([player.play!.tryPlay!.moves.length, player.play!.lastTryRefused]).toEqual([2, true])
  player.toggleTryPlay()
  expect(player.play!.question).toMatchObject({ wrongCount: 0, hasBegun: false })
  // They are not blamed for an answer that was wrong.
  player.play!.tap(0, 0)
  expect([says(), player.play!.tone]).toEqual(['Then White…', 'wrong'])
  player.toggleTryPlay()
  expect([says(), player.play!.tone]).toEqual(['And here?', 'plain'])
})

test('whoever leaves goes on where they were, and whoever has finished begins anew', async () => {
  const { open } = device()
  const first = await open(point, deep, read)
  first.player.play!.tap(2, 2)
  first.player.next()
  first.stop()
  await vi.advanceTimersByTimeAsync(0)
  const again = await open(point, deep, read)
  expect(again.id()).toBe('deep')
  expect(again.player.walk.counts.independent).toBe(1)
  again.player.goTo(99)
  again.player.next()
  await vi.advanceTimersByTimeAsync(1000)
  const anew = await open(point, deep, read)
  expect([anew.id(), anew.player.walk.counts.independent]).toEqual(['point', 0])
})

test('somebody who does nothing gets one word, and another one after each answer', async () => {
  const { open, said, coach } = device()
  const { player } = await open(deep)
  const reminders = () => said.filter((event) => event === 'interactionIdle').length
  coach.isSpeaking = true
  await vi.advanceTimersByTimeAsync(35_000)
  expect(reminders()).toBe(0)
  coach.isSpeaking = false
  await vi.advanceTimersByTimeAsync(90_000)
  expect(reminders()).toBe(1)
  for (const count of [2, 3]) {
    player.play!.tap(4, 4)
    await vi.advanceTimersByTimeAsync(90_000)
    expect(reminders()).toBe(count)
  }
})

test('the coach hears how a lesson goes, and of its end once it counts', async () => {
  const { open, said, complete } = device()
  const { player } = await open(point)
  complete.mockImplementationOnce(async () => {
    expect(said).not.toContain('lessonCompleted')
    return told
  })
  player.play!.tap(2, 2)
  player.next()
  await vi.advanceTimersByTimeAsync(0)
  expect(said).toEqual(['lessonStarted', 'segmentStarted', 'answerCorrect', 'lessonCompleted'])
})

test('nobody waits for what the server says to the end, and it is told as long as the page is there', async () => {
  const { open, said, complete } = device()
  complete.mockImplementation(async () => {
    await pause(3000)
    return { ...told, newlyUnlockedPractice: [{ unlockId: 'u', title: 'Nets' }] }
  })
  const finish = async () => {
    const { player, stop } = await open(point)
    player.play!.tap(2, 2)
    player.next()
    await vi.advanceTimersByTimeAsync(500)
    expect([player.isEndShown, player.completion]).toEqual([true, undefined])
    return { player, stop }
  }
  const { player, stop } = await finish()
  await vi.advanceTimersByTimeAsync(3000)
  expect([player.completion?.newlyUnlockedPractice.length, said.at(-1)]).toEqual([1, 'lessonCompleted'])
  stop()

  const gone = await finish()
  gone.stop()
  await vi.advanceTimersByTimeAsync(3000)
  expect([gone.player.completion, said.at(-1)]).toEqual([undefined, 'answerCorrect'])
})

test('who looks back is not led on', async () => {
  const { openFor } = device()
  const { player, id } = await openFor({ isReview: true }, read, point)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(id()).toBe('read')
  player.next()
  player.play!.tap(2, 2)
  await vi.advanceTimersByTimeAsync(30_000)
  expect(id()).toBe('point')
})

test('a course in which all is heard and answered waits for both, and tells its end once', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { openFor, said } = device()
  const finished = vi.fn(async () => {}).mockRejectedValueOnce(new Error('away'))
  const completed = vi.fn()
  const { player, id } = await openFor({ finished, completed }, read, point, read)
  await vi.advanceTimersByTimeAsync(30_000)
  expect([id(), player.isVoiceMissing]).toEqual(['read', true])
  player.goTo(2)
  player.next()
  expect(id()).toBe('point')
  player.play!.tap(2, 2)
  player.goTo(2)
  player.next()
  await vi.advanceTimersByTimeAsync(0)
  expect([completed.mock.calls.length, said.at(-1)]).toEqual([0, 'couldNotSaveYourLearningProgress'])
  player.next()
  await vi.advanceTimersByTimeAsync(0)
  expect([completed.mock.calls.length, finished.mock.calls]).toEqual([1, [[2], [2]]])
})

test('a faulty answer does not hold up the lesson', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { open } = device()
  const { player } = await open({ ...deep, question: { answerSgf: '(;SZ[9]' } }, read)
  expect([player.play!.question, player.canAdvance]).toEqual([undefined, true])
})
