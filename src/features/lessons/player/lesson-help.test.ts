import { expect, test, vi } from 'vitest'
import { testBackend } from '#core/net/test-backend.ts'
import type { LessonContent, LessonSegment } from '../content/lesson.ts'
import { LessonHelp } from './lesson-help.ts'

test('help that was used up is there again the next day, also in a lesson that stayed open', async () => {
  let remaining = 0
  const quota = () => ({ mode: 'LIMITED', limit: 50, used: 50 - remaining, remaining })
  const { api } = testBackend(({ operationName }) => ({
    data: { [operationName]: operationName === 'lessonHintQuota' ? quota() : { outcome: 'GRANTED', quota: quota() } },
  }))
  const say = vi.fn()
  const help = new LessonHelp('hint', api, say)
  const ask = () => help.ask({ slug: 'forest-01', revision: 1 } as LessonContent, { id: 'deep' } as LessonSegment)
  await help.load()
  expect([await ask(), say.mock.calls.length]).toEqual([false, 1])
  remaining = 50
  expect([await ask(), say.mock.calls.length]).toEqual([true, 1])
})
