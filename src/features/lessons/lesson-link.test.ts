import { expect, test } from 'vitest'
import { pageOfLessonLink } from './lesson-link.ts'

test.each([
  ['/zh-CN/learn/play/abc', '/learn/play/abc'],
  ['https://www.kaloran.example/en/quiz/123', '/quiz'],
  ['/exams?exam=a', '/quiz'],
  [
    '/problems?difficulty=3&reviewedOnly=1&levelLabel=L2',
    '/problems/list?difficulty=3&reviewedOnly=true&sessionTitle=L2',
  ],
  ['/problems/session', '/problems/list'],
  ['/learn/play/a/b', undefined],
  ['/learn/play/%', undefined],
  ['/practice/set', undefined],
  ['/zh-CN', undefined],
  ['https://', undefined],
  ['  ', undefined],
])('the link "%s" of a lesson leads to %s', (link, page) => {
  expect(pageOfLessonLink(link, 'https://www.kaloran.example')).toBe(page)
})
