import type { Sayable } from '#core/l10n/say.ts'
import type { CourseLesson, CourseSection, CourseSlot, LearnCourse } from '#features/lessons/data/course.ts'
import type { LearningProgressRecord } from '#features/lessons/data/progress.ts'
import type { LearningNodeStatus, LearningPractice } from './learning-tree-node.tsx'

/** Who tests the course chooses one of its halves; everybody else sees all of it. */
export type Curriculum = 'all' | 'enlightenment' | 'elementary'

/** What the device knows of a lesson. */
export type ProgressOf = (slug: string) => Pick<LearningProgressRecord, 'completed' | 'total'> | undefined

/** Lessons of the second half that say nothing of it themselves. */
const elementarySlugs = new Set(
  '02 03 05 06 07 08 09 11 13 14 15 16 17 19 37 38 49 50 51 52 53 54 55 60 61 62'
    .split(' ')
    .map((number) => `pe-${number}`),
)

export function isElementaryLesson({ slug, structure }: CourseLesson): boolean {
  const stage = structure?.stageKey.toLowerCase() ?? ''
  const names = [slug, structure?.parentSlug ?? ''].map((name) => name.toLowerCase())
  return /^(elementary$|elementary-|pe-stage-)/.test(stage) || names.some((name) => elementarySlugs.has(name))
}

/** The lessons and the places of one half of the course. */
export function courseOfCurriculum(course: LearnCourse, curriculum: Curriculum): LearnCourse {
  if (curriculum === 'all') return course
  const isWanted = (lesson: CourseLesson) => isElementaryLesson(lesson) === (curriculum === 'elementary')
  const bySlot = new Map(course.lessons.map((lesson) => [lesson.orderNo, lesson]))
  const belongs = ({ slot }: CourseSlot) => {
    const lesson = bySlot.get(slot)
    return lesson ? isWanted(lesson) : curriculum === 'enlightenment'
  }
  const sections = course.sections
    .map((section) => ({
      ...section,
      rows: section.rows.map((row) => row.filter(belongs)).filter((row) => row.length > 0),
    }))
    .filter(({ rows }) => rows.length > 0)
  return { ...course, lessons: course.lessons.filter(isWanted), sections }
}

/** What a stage is called: the course has a name of its own only for those that nobody knows. */
export const sectionTitle =
  ({ stageKey, title }: CourseSection, course: LearnCourse): Sayable =>
  (texts) => {
    if (stageKey === undefined) return title
    if (stageKey === 'enlightenment') return texts.foundations
    const [, number] = /^pe-stage-(\d+)$/.exec(stageKey) ?? []
    return number ? texts.stageX(Number(number)) : course.title.trim() || texts.course
  }

/** How far a player has come on the way through a course. */
export class CourseProgress {
  /** Lessons that follow each other: neither exams nor exercises. */
  private readonly lessons: readonly CourseLesson[]

  constructor(
    private readonly course: LearnCourse,
    private readonly progressOf: ProgressOf,
    private readonly curriculum: Curriculum = 'all',
  ) {
    const exams = new Set(
      course.sections.flatMap(({ rows }) =>
        rows.flat().flatMap(({ nodeType, slot }) => (nodeType === 'exam' ? [slot] : [])),
      ),
    )
    this.lessons = course.lessons.filter(({ structure, orderNo }) => {
      return ['teaching', 'activity', undefined].includes(structure?.role) && !exams.has(orderNo ?? 0)
    })
  }

  isCompleted({ completed, slug }: CourseLesson): boolean {
    return completed || this.progressOf(slug)?.completed === true
  }

  lessonAt({ slot }: Pick<CourseSlot, 'slot'>): CourseLesson | undefined {
    return this.course.lessons.find(({ orderNo }) => orderNo === slot)
  }

  statusOf(slot: CourseSlot): LearningNodeStatus {
    const lesson = this.lessonAt(slot)
    if (slot.nodeType === 'exam') return this.examStatus(slot, lesson)
    if (!lesson) return 'empty'
    if (this.curriculum === 'elementary' && !lesson.unlocked && !this.isCompleted(lesson)) return 'locked'
    return this.lessonStatus(this.lessons.indexOf(lesson))
  }

  private lessonStatus(index: number): LearningNodeStatus {
    const lesson = this.lessons[index]
    if (!lesson) return 'empty'
    if (this.isCompleted(lesson)) return 'completed'
    if ((this.progressOf(lesson.slug)?.total ?? 0) > 0) return 'current'
    const before = this.lessons[index - 1]
    return lesson.unlocked || !before || this.isCompleted(before) ? 'unlocked' : 'locked'
  }

  /** An exam opens with the lessons that it asks about, or with the last one before it. */
  private examStatus({ slot }: CourseSlot, exam: CourseLesson | undefined): LearningNodeStatus {
    if (exam && this.isCompleted(exam)) return 'completed'
    if (!exam?.structure) {
      const before = this.lessons.findLast(({ orderNo }) => (orderNo ?? 0) < slot)
      return before && !this.isCompleted(before) ? 'locked' : 'unlocked'
    }
    const isDone = (slug: string) => this.lessons.some((lesson) => lesson.slug === slug && this.isCompleted(lesson))
    return exam.unlocked || exam.structure.prerequisiteSlugs.every(isDone) ? 'unlocked' : 'locked'
  }

  /** Where learning goes on: what has been begun, else what can be. */
  get focus(): CourseLesson | undefined {
    const open = this.lessons.filter(({ unlocked }) => this.curriculum !== 'elementary' || unlocked)
    const first = (status: LearningNodeStatus) =>
      open.find((lesson) => this.lessonStatus(this.lessons.indexOf(lesson)) === status)
    return first('current') ?? first('unlocked')
  }

  /** The exercises that a finished lesson has opened. */
  practiceOf(lesson: CourseLesson | undefined): LearningPractice | undefined {
    const practice = lesson?.structure?.practice
    if (!lesson || !practice?.lessonSlug || !this.lessons.includes(lesson) || !this.isCompleted(lesson))
      return undefined
    const { lessonSlug, groupSize, groupCount } = practice
    const own = this.course.lessons.find(({ slug }) => slug === lessonSlug)
    const isDone = own ? this.isCompleted(own) : this.progressOf(lessonSlug)?.completed === true
    return { lessonSlug, questionCount: groupSize * groupCount, isDone }
  }
}
