import { expect, test } from 'vitest'
import { parseLearnCourse } from '#features/lessons/data/course.ts'
import { layoutLearnCourse } from '#features/lessons/data/course-layout.ts'
import { CourseProgress, type Curriculum, courseOfCurriculum, isElementaryLesson } from './learning-tree.ts'

const practice = { lessonSlug: 'a-practice', groupSize: 5, groupCount: 3 }
const lesson = (slug: string, sequence: number, structure: object = {}, more: object = {}) => ({
  slug,
  sequence,
  state: sequence === 1 ? 'AVAILABLE' : 'LOCKED',
  structure: { stageKey: 'enlightenment', role: 'TEACHING', ...structure },
  ...more,
})
const course = (...lessons: readonly object[]) => layoutLearnCourse(parseLearnCourse({ lessons }), '')
const four = course(
  lesson('a', 1, { practice }),
  lesson('b', 2),
  lesson('c', 3),
  lesson('exam', 4, { role: 'EXAM', prerequisiteSlugs: ['c'] }),
  lesson('a-practice', 5, { role: 'PRACTICE' }),
)

/** Lessons that the device knows as done, and one that was begun. */
function read(done: string, begun = '', curriculum: Curriculum = 'all') {
  const progress = new CourseProgress(
    four,
    (slug) =>
      done.includes(slug) ? { completed: true, total: 4 } : slug === begun ? { completed: false, total: 4 } : undefined,
    curriculum,
  )
  const statuses = four.sections.flatMap(({ rows }) => rows.flat().map((slot) => progress.statusOf(slot)))
  return { statuses: statuses.join(' '), focus: progress.focus?.slug }
}

test.each([
  ['', '', 'unlocked locked locked locked', 'a'],
  ['a', '', 'completed unlocked locked locked', 'b'],
  ['a', 'c', 'completed unlocked current locked', 'c'],
  ['abc', '', 'completed completed completed unlocked', undefined],
])('with %j done and %j begun', (done, begun, statuses, focus) => {
  expect(read(done, begun)).toEqual({ statuses, focus })
})

test('in the second half only the server opens lessons', () => {
  expect(read('a', '', 'elementary').statuses).toBe('completed locked locked locked')
})

test('a finished lesson brings its exercises', () => {
  const progress = (done: string) =>
    new CourseProgress(four, (slug) => ({ completed: done.split(' ').includes(slug), total: 1 }))
  const [first] = four.lessons
  expect(progress('').practiceOf(first)).toBeUndefined()
  expect(progress('a').practiceOf(first)).toEqual({ lessonSlug: 'a-practice', questionCount: 15, isDone: false })
  expect(progress('a a-practice').practiceOf(first)?.isDone).toBe(true)
})

test('who tests the course sees one half of it', () => {
  const both = course(lesson('a', 1), lesson('b', 2, { stageKey: 'PE-stage-1' }))
  const slugs = (curriculum: Curriculum) => courseOfCurriculum(both, curriculum).lessons.map(({ slug }) => slug)
  expect([slugs('all'), slugs('enlightenment'), slugs('elementary')]).toEqual([['a', 'b'], ['a'], ['b']])
  expect(isElementaryLesson({ ...four.lessons[0]!, slug: 'PE-05' })).toBe(true)
})
