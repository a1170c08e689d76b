import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { parseCourseLesson, parseLearnCourse, parseLessonCompletion } from './course.ts'
import { layoutLearnCourse, learnTreeIconFor } from './course-layout.ts'
import { parseKnowledgeMap } from './knowledge-map.ts'
import { lessonRouteFor } from './learn-repository.ts'

test.each([
  [
    { learnSlug: '', lessonId: 'L7' },
    { slug: 'L7', lessonId: 'L7' },
  ],
  [
    { slug: 'a', state: 'locked', unlocked: true },
    { slug: 'a', lessonId: 'a', unlocked: false },
  ],
  [
    { completed: false, state: 'COMPLETED' },
    { completed: true, unlocked: true },
  ],
  [{ orderNo: '12' }, { orderNo: 12 }],
  [{ sequence: 4 }, { orderNo: 4 }],
  [
    { structure: { role: 'Exam', stageKey: ' s1 ' } },
    { structure: expect.objectContaining({ role: 'exam', stageKey: 's1' }) },
  ],
  [{ structure: { role: 'EXAM' } }, { structure: undefined }],
])('the lesson %o', (map, lesson) => {
  expect(parseCourseLesson(map)).toMatchObject(lesson)
})

const layout = (payload: JsonMap) => {
  const { sections } = layoutLearnCourse(parseLearnCourse(payload), 'Course')
  return sections.map(
    ({ title, rows }) =>
      `${title}: ${rows.map((row) => row.map(({ label, highlighted }) => label + (highlighted ? '!' : '')).join('+')).join(' ')}`,
  )
}
const lessons = (...numbers: readonly number[]) =>
  numbers.map((sequence) => ({ slug: `${sequence}`, sequence, structure: { stageKey: 's', role: 'TEACHING' } }))

test('lessons stand beside each other, exams and stages by themselves', () => {
  const exam = { slug: 'exam', sequence: 3, structure: { stageKey: 's', role: 'EXAM' } }
  const practice = { slug: 'more', sequence: 5, structure: { stageKey: 's', role: 'PRACTICE' } }
  expect(layout({ lessons: [...lessons(4, 2, 3), exam, practice] })).toEqual([': 2+3 4 exam'])
  expect(layout({ lessons: [{ slug: 'a', sequence: 1, status: 'archived' }, { slug: 'b' }] })).toEqual([])
  expect(
    layout({
      lessons: [
        { slug: 'a', sequence: 1 },
        { slug: 'b', sequence: 2, status: 'Published' },
      ],
    }),
  ).toEqual(['Course: a b'])
})

test('a way that the server draws goes before one that follows from the lessons', () => {
  const rows = [
    [
      { slot: 2, label: 'Two', highlighted: true },
      { slot: 0, label: 'None' },
    ],
    [{ slot: 9 }],
  ]
  expect(layout({ lessons: lessons(2), learningTreeSections: [{ title: 'Here', rows }] })).toEqual(['Here: 2!'])
  expect(layout({ lessons: lessons(2), learningTreeSections: [{ rows: [[{ slot: 0 }]] }] })).toEqual(['Course: 2'])
})

test.each([
  ['吃子练习', 1, 'heart', 'atari'],
  ['Two eyes', 1, '', 'eye'],
  ['Anything', 1, 'heart', 'heart'],
  ['Anything', 2, 'bookOpen', 'atari'],
  ['Anything', 35, 'unknown', 'bookOpen'],
])('the icon of %j', (label, order, explicit, icon) => expect(learnTreeIconFor(label, order, explicit)).toBe(icon))

test('each kind of lesson has its page', () => {
  const route = (role: string, more: object = {}) =>
    lessonRouteFor(parseCourseLesson({ slug: 'a/b', structure: { stageKey: 's', role, ...more } }))
  expect(route('PRACTICE', { activity: { kind: 'CAPTURE_GO' } })).toBe('/learn/activity/a%2Fb')
  expect([route('TEACHING'), route('EXAM'), route('PRACTICE')]).toEqual([
    '/learn/play/a%2Fb',
    '/learn/exam/a%2Fb',
    '/learn/lesson-practice/a%2Fb',
  ])
})

test('a finished lesson names what it opens', () => {
  const newlyUnlockedPractice = [{ title: 'None' }, { unlockId: 'u' }]
  expect(parseLessonCompletion({ nextLessonSlug: 'b', newlyUnlockedPractice })).toEqual({
    state: undefined,
    nextSlug: 'b',
    newlyUnlockedPractice: [{ unlockId: 'u', title: '' }],
  })
})

test('a map needs numbers where it counts', () => {
  expect(parseKnowledgeMap({ nodes: [{ sequence: 2.9 }, {}] }).nodes.map(({ sequence }) => sequence)).toEqual([2, 0])
  expect(() => parseKnowledgeMap({ nodes: [{ freePractice: { groupSize: 1 } }] })).toThrow('groupCount')
  expect(() => parseKnowledgeMap({ puzzles: [{}] })).toThrow('sequence')
})
