import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ApiRequestError } from '#core/net/failure.ts'
import { memoryFiles } from '#core/platform/files.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import { LearningProgressStore } from '../data/progress.ts'
import { Practice } from './practice.ts'
import type { PracticeAnswer, PracticeVerdicts } from './practice-answers.ts'

beforeEach(() => void vi.useFakeTimers({ now: new Date('2027-01-05T10:00:00Z') }))
afterEach(() => void vi.useRealTimers())

const request = { path: '/graphql', headers: {}, silent: true, body: { operationName: '', query: '', variables: {} } }
const away = new ApiRequestError('connectionError', 'away', request)

const segments = ['a', 'b', 'c', 'd'].map((id) => ({
  id,
  board: { size: 5, stones: [] },
  question: { prompt: id, correctPoints: [{ x: 2, y: 2 }] },
}))
const lesson = readLessonContent({ slug: 'l', sections: [{ segments }] })

/** A device on which answers wait until there is a network. */
function device() {
  const progress = new LearningProgressStore(memoryPreferences(), memoryFiles(), { playerId: 'ken' })
  const waiting: PracticeAnswer[] = []
  const open = async (told?: PracticeVerdicts) => {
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
      coach: { begin: async () => {}, start: () => () => {}, tell: () => {}, hush: () => {}, isSpeaking: false },
    })
    practice.start()
    await vi.advanceTimersByTimeAsync(0)
    return { practice, at: () => practice.play?.step.id }
  }
  return { open, waiting }
}

const off = (practice: Practice) => practice.play!.tap(0, 0)
const solve = (practice: Practice) => practice.play!.tap(2, 2)

test('a solved exercise leads to the next one, where taps that come late are not meant', async () => {
  const { practice, at } = await device().open(new Map([['a', true]]))
  expect(at()).toBe('b')
  solve(practice)
  await vi.advanceTimersByTimeAsync(1500)
  expect(at()).toBe('b')
  await vi.advanceTimersByTimeAsync(100)
  expect([at(), practice.autoNext.hasJustGone]).toEqual(['c', true])
  await vi.advanceTimersByTimeAsync(800)
  expect(practice.autoNext.hasJustGone).toBe(false)
  practice.next()
  practice.next()
  expect([at(), practice.correctCount, practice.mistakes]).toEqual([undefined, 2, []])
})

test('the first answer counts, with or without a network, until the exercise is done again', async () => {
  const { open, waiting } = device()
  const { practice } = await open()
  off(practice)
  solve(practice)
  practice.next()
  solve(practice)
  expect(waiting.map(({ segmentKey, path }) => [segmentKey, path])).toEqual([
    ['a', [{ column: 0, row: 0 }]],
    ['b', [{ column: 2, row: 2 }]],
  ])

  // The server has not heard of them yet, but of an answer from another device.
  const again = await open(new Map([['c', true]]))
  expect([again.at(), again.practice.correctCount]).toEqual(['d', 2])
  again.practice.begin(again.practice.mistakes)
  expect(again.at()).toBe('a')
  solve(again.practice)
  expect([again.practice.correctCount, again.practice.mistakes]).toEqual([3, []])
})
