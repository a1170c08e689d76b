import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Narrator } from '#core/narrator.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { TestLifecycle } from '#features/coach/speech/test-coach.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { LearningProgressStore } from '../data/progress.ts'
import { lessonReadingTime } from '../player/coach-pages.ts'
import { QuestionVoice } from '../player/question-voice.ts'
import { Practice } from './practice.ts'
import type { PracticeAnswer, PracticeVerdicts } from './practice-answers.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-05T10:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const request = { path: '/graphql', headers: {}, body: { operationName: '', query: '', variables: {} } }
const away = new ApiRequestError('connectionError', 'away', request)

/** Black has no liberty in the corner. */
const stones = [
  { x: 1, y: 0, color: 'white' },
  { x: 0, y: 1, color: 'white' },
]
const segments = ['a', 'b', 'c', 'd'].map((id) => ({
  id,
  board: { size: 5, stones },
  question: {
    prompt: id,
    correctMoves: ['C3 C2 D2'],
    answerRevealSequence: {
      frames: [stones, [...stones, { x: 2, y: 2 }]].map((all) => ({ board: { size: 5, stones: all } })),
    },
  },
}))
const lesson = readLessonContent({ slug: 'l', sections: [{ segments }] })

/** A device on which answers wait until there is a network. */
function device() {
  const progress = new LearningProgressStore(memoryPreferences(), memoryFiles(), { playerId: 'ken' })
  const waiting: PracticeAnswer[] = []
  const lifecycle = new TestLifecycle()
  const open = async (told?: PracticeVerdicts | Promise<PracticeVerdicts>) => {
    const practice = new Practice('l', 'en', {
      learn: { loadLesson: async () => lesson },
      progress,
      askVerdicts: async () => told ?? Promise.reject(away),
      answers: {
        waiting,
        retry: async () => {},
        add: async (answer) => void waiting.push(answer),
      },
      sounds: { play: () => {}, prewarm: () => {} },
      coach: {
        begin: async () => {},
        start: () => () => {},
        tell: () => {},
        hush: () => {},
        mute: () => {},
        isSpeaking: false,
      },
      voice: new QuestionVoice(
        new Narrator(() => expect.unreachable(), { readingTime: lessonReadingTime }),
        () => ({ coachId: 'mia' }),
        'en',
        lifecycle,
      ),
    })
    practice.start()
    await vi.advanceTimersByTimeAsync(0)
    return { practice, at: () => practice.play?.step.id }
  }
  return { open, waiting }
}

const off = (practice: Practice) => practice.play!.tap(4, 4)
async function solve(practice: Practice) {
  practice.play!.tap(2, 2)
  await vi.advanceTimersByTimeAsync(450)
  practice.play!.tap(3, 3)
}

test('a solved exercise leads to the next one', async () => {
  const { practice, at } = await device().open(new Map([['a', true]]))
  expect(at()).toBe('b')
  await solve(practice)
  await vi.advanceTimersByTimeAsync(1500)
  expect(at()).toBe('b')
  await vi.advanceTimersByTimeAsync(100)
  expect(at()).toBe('c')
  practice.next()
  practice.next()
  expect([at(), practice.correctCount, practice.mistakes]).toEqual([undefined, 2, []])
})

test('where the server stays silent, the exercises begin with what the device knows, and hear the rest later', async () => {
  const openSilently = async () => {
    let answer = (_: PracticeVerdicts) => {}
    const { practice, at } = await device().open(new Promise((resolve) => (answer = resolve)))
    expect(practice.state).toBe('loading')
    await vi.advanceTimersByTimeAsync(3000)
    expect([practice.state, at()]).toEqual(['ready', 'a'])
    const hear = async () => {
      answer(new Map([['a', true]]))
      await vi.advanceTimersByTimeAsync(0)
      return [at(), [...practice.verdicts]]
    }
    return { practice, hear }
  }
  const known = [['a', true]]
  // It was answered on another device.
  const untouched = await openSilently()
  expect(await untouched.hear()).toEqual(['b', known])

  const busy = await openSilently()
  busy.practice.play!.tap(2, 2)
  expect(await busy.hear()).toEqual(['a', known])
  const gone = await openSilently()
  gone.practice.goTo(2)
  expect(await gone.hear()).toEqual(['c', known])
})

test('the last answer counts, with or without a network, after a mistake as soon as it is begun anew', async () => {
  const { open, waiting } = device()
  const { practice } = await open()
  off(practice)
  await solve(practice)
  expect(practice.mistakes.map(({ id }) => id)).toEqual(['a'])
  practice.retry()
  await solve(practice)
  practice.next()
  off(practice)
  const names = waiting.map(({ segmentKey, path }) => [segmentKey, ...path.map((point) => point!.column)].join())
  expect(names).toEqual(['a,4', 'a,2,3', 'b,4'])

  // The server has not heard of them yet, but of an answer from another device.
  const again = await open(new Map([['c', true]]))
  expect([again.at(), again.practice.correctCount]).toEqual(['d', 2])
  again.practice.begin(again.practice.mistakes)
  expect(again.at()).toBe('b')
  await solve(again.practice)
  expect([again.practice.correctCount, again.practice.mistakes]).toEqual([3, []])
})

test('an answer is shown also while the sound is off', async () => {
  const { practice } = await device().open()
  practice.toggleMuted()
  practice.explain()
  await vi.advanceTimersByTimeAsync(3000)
  expect(practice.play!.board!.stones).toHaveLength(3)
})

test('nothing but an answer counts: no forbidden point, no look at the solution, no move that is only tried', async () => {
  const { open, waiting } = device()
  const { practice } = await open()
  const play = practice.play!
  play.tap(0, 0)
  play.tap(1, 0)
  play.tap(2, 2)
  await vi.advanceTimersByTimeAsync(450)
  practice.explain()
  expect(play.board!.stones).toHaveLength(2)
  await vi.advanceTimersByTimeAsync(3000)
  expect(play.board!.stones).toHaveLength(3)
  practice.explain()
  practice.toggleTryPlay()
  play.tap(4, 4)
  // They are tried from where the answer has come.
  expect(play.tryPlay!.at.stones).toHaveLength(5)
  practice.toggleTryPlay()
  expect(waiting).toEqual([])
  play.tap(3, 3)
  expect([waiting.length, practice.correctCount]).toEqual([1, 1])
})
