import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AskedQuestion } from './asked-question.ts'
import type { QuizResult } from './quiz-question-view.tsx'
import type { QuizDraft, TimedQuestion } from './quiz-service.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const verdict: QuizResult = { correct: true, correctOptionIds: ['a'], durationMs: 1000 }

function ask(question: Partial<TimedQuestion> = {}, draft?: QuizDraft) {
  const sent: QuizDraft[] = []
  const submitted: QuizDraft[] = []
  let answer = (_: QuizResult) => {}
  let lose = () => {}
  const asked = new AskedQuestion(
    {
      slug: 'q',
      type: 'single',
      difficulty: '',
      category: '',
      title: '',
      stem: '',
      options: [],
      timeLimitSeconds: 0,
      ...question,
    },
    {
      draft: async () => draft,
      saveDraft: async ({ selectedOptionIds, durationMs }) => void sent.push({ selectedOptionIds, durationMs }),
      submit: (given) =>
        new Promise((done, fail) => {
          submitted.push(given)
          answer = done
          lose = () => fail(new Error('No answer'))
        }),
    },
    'Time is up',
  )
  return { asked, sent, submitted, answer: () => answer(verdict), lose: () => lose() }
}

test.each([
  ['single', 'a b', 'b'],
  ['multiple', 'a b a', 'b'],
] as const)('of a %s choice, taps on %s leave %s', async (type, taps, left) => {
  const { asked, sent } = ask({ type })
  await vi.advanceTimersByTimeAsync(0)
  expect(asked.canSubmit).toBe(false)
  for (const option of taps.split(' ')) asked.select(option)
  expect(asked.selectedOptionIds.join('')).toBe(left)
  expect(sent.at(-1)?.selectedOptionIds.join('')).toBe(left)
  expect(asked.canSubmit).toBe(true)
})

test('an answer that was begun goes on with its time, and time that runs out ends it for good', async () => {
  const { asked, sent } = ask({ timeLimitSeconds: 20 }, { selectedOptionIds: ['b'], durationMs: 12_500 })
  await vi.advanceTimersByTimeAsync(300)
  expect([asked.selectedOptionIds, Math.floor(asked.elapsedMs / 1000)]).toEqual([['b'], 12])
  await vi.advanceTimersByTimeAsync(8000)
  expect(asked.result).toMatchObject({ correct: false, analysis: 'Time is up' })
  asked.select('a')
  expect(asked.selectedOptionIds).toEqual(['b'])
  expect(sent).toEqual([{ selectedOptionIds: [], durationMs: 0 }])
})

test('what was sent in time gets its verdict, though the time runs out meanwhile', async () => {
  const { asked, answer } = ask({ timeLimitSeconds: 5 })
  await vi.advanceTimersByTimeAsync(4500)
  asked.select('a')
  const submitted = asked.submit()
  await vi.advanceTimersByTimeAsync(3000)
  expect(asked.result).toBeUndefined()
  answer()
  await submitted
  expect(asked.result).toBe(verdict)
})

test('a choice that is submitted again, because no verdict came, is the same answer', async () => {
  const { asked, submitted, lose } = ask()
  for (const choice of ['a', 'a', 'b']) {
    await vi.advanceTimersByTimeAsync(1000)
    asked.select(choice)
    const submitting = asked.submit()
    lose()
    await expect(submitting).rejects.toThrow()
  }
  expect(submitted.map(({ durationMs }) => durationMs)).toEqual([1000, 1000, 3000])
})

test('a verdict for a question that was left is dropped', async () => {
  const { asked, answer } = ask()
  await vi.advanceTimersByTimeAsync(0)
  asked.select('a')
  const submitted = asked.submit()
  asked.leave()
  answer()
  await submitted
  expect(asked.result).toBeUndefined()
})
