import {
  type JsonMap,
  jsonMapOrEmpty,
  optionalInt,
  optionalList,
  optionalNumber,
  optionalTextForm,
  readMap,
  textForm,
  trimmedText,
} from '#core/json.ts'

/** The lessons of a course in their order, and the way through them. */
export interface LearnCourse {
  readonly id: string
  readonly title: string
  readonly lessons: readonly CourseLesson[]
  readonly sections: readonly CourseSection[]
}

export const courseLessonRoles = ['teaching', 'practice', 'exam', 'activity'] as const
export type CourseLessonRole = (typeof courseLessonRoles)[number]

export interface CourseLesson {
  readonly slug: string
  readonly lessonId: string
  readonly title: string | undefined
  /** By what the server knows. */
  readonly completed: boolean
  readonly unlocked: boolean
  /** Its place in the course, from 1. */
  readonly orderNo: number | undefined
  readonly status: string | undefined
  readonly contentRevision: number
  readonly structure: CourseLessonStructure | undefined
}

export interface CourseLessonStructure {
  readonly stageKey: string
  readonly role: CourseLessonRole
  readonly parentSlug: string | undefined
  readonly prerequisiteSlugs: readonly string[]
  readonly practice: LessonPracticeSpec | undefined
  readonly activity: { readonly kind: string } | undefined
  readonly exam: { readonly examKey: string } | undefined
}

export interface LessonPracticeSpec {
  readonly lessonSlug: string
  readonly groupSize: number
  readonly groupCount: number
}

export interface CourseSection {
  readonly title: string
  readonly range: string
  readonly stageKey: string | undefined
  readonly rows: readonly (readonly CourseSlot[])[]
}

/** A place on the way. */
export interface CourseSlot {
  /** The order number of its lesson. */
  readonly slot: number
  readonly label: string
  readonly icon: string
  /** The course points to it. */
  readonly highlighted: boolean
  readonly nodeType: 'lesson' | 'exam'
  readonly examId: string | undefined
}

const text = (value: unknown): string => optionalTextForm(value) ?? ''
const count = (value: unknown, name: string): number => optionalInt(value, name) ?? 0

function orderOf(...values: readonly unknown[]): number | undefined {
  const whole = values.find(Number.isInteger)
  if (whole !== undefined) return whole as number
  const written = text(values.find((value) => value != null)).trim()
  return /^[+-]?\d+$/.test(written) ? Number(written) : undefined
}

/** The answer of the `course` query, or an older one that has the course inside it. */
export function parseLearnCourse(payload: JsonMap): LearnCourse {
  const course = payload.course === undefined ? payload : jsonMapOrEmpty(payload.course)
  optionalNumber(course.contentRevision, 'contentRevision')
  const list = <T>(value: unknown, read: (map: JsonMap) => T): readonly T[] =>
    Array.isArray(value) ? value.map((item) => read(readMap(item))) : []
  return {
    id: text(course.id ?? course.slug),
    title: text(course.title),
    lessons: list(payload.lessons, parseCourseLesson),
    sections: list(payload.learningTreeSections, parseSection),
  }
}

export function parseCourseLesson(map: JsonMap): CourseLesson {
  const state = text(map.state).toUpperCase()
  const lessonId = text(map.lessonId ?? map.slug)
  return {
    slug: text(map.learnSlug ?? map.slug) || lessonId,
    lessonId,
    title: optionalTextForm(map.title),
    completed: map.completed === true || state === 'COMPLETED',
    unlocked: map.unlocked !== false && state !== 'LOCKED',
    orderNo: orderOf(map.orderNo, map.sequence),
    status: optionalTextForm(map.status),
    contentRevision: count(map.contentRevision, 'contentRevision'),
    structure: map.structure == null ? undefined : parseStructure(jsonMapOrEmpty(map.structure)),
  }
}

function parseStructure(map: JsonMap): CourseLessonStructure | undefined {
  const role = courseLessonRoles.find((name) => name.toUpperCase() === text(map.role).toUpperCase())
  const stageKey = text(map.stageKey).trim()
  if (!role || !stageKey) return undefined
  const { practice, activity, exam, prerequisiteSlugs } = map
  const block = <T>(value: unknown, read: (map: JsonMap) => T) =>
    typeof value === 'object' && value !== null ? read(value as JsonMap) : undefined
  return {
    stageKey,
    role,
    parentSlug: optionalTextForm(map.parentSlug),
    prerequisiteSlugs: Array.isArray(prerequisiteSlugs) ? prerequisiteSlugs.map(textForm) : [],
    practice: block(practice, (given) => ({
      lessonSlug: text(given.lessonSlug),
      groupSize: count(given.groupSize, 'groupSize'),
      groupCount: count(given.groupCount, 'groupCount'),
    })),
    activity: block(activity, ({ kind }) => ({ kind: text(kind) })),
    exam: block(exam, ({ examKey }) => ({ examKey: text(examKey) })),
  }
}

const parseSection = (map: JsonMap): CourseSection => ({
  title: text(map.title),
  range: text(map.range),
  stageKey: undefined,
  rows: (Array.isArray(map.rows) ? map.rows : [])
    .filter(Array.isArray)
    .map((row: readonly unknown[]) => row.flatMap((slot) => (isMap(slot) ? [parseSlot(slot)] : []))),
})

const isMap = (value: unknown): value is JsonMap => typeof value === 'object' && value !== null && !Array.isArray(value)

const parseSlot = (map: JsonMap): CourseSlot => ({
  slot: orderOf(map.slot) ?? 0,
  label: text(map.label),
  icon: text(map.icon),
  highlighted: map.highlighted === true,
  nodeType: map.nodeType === 'exam' ? 'exam' : 'lesson',
  examId: optionalTextForm(map.examId),
})

export interface UnlockedPractice {
  readonly unlockId: string
  readonly title: string
}

/** What the server says to a completed lesson. */
export interface LessonCompletion {
  readonly state: string | undefined
  readonly nextSlug: string | undefined
  readonly newlyUnlockedPractice: readonly UnlockedPractice[]
}

export function parseLessonCompletion(value: unknown): LessonCompletion {
  const map = jsonMapOrEmpty(value)
  return {
    state: optionalTextForm(map.state),
    nextSlug: trimmedText(map.nextLearnSlug ?? map.nextLessonSlug),
    newlyUnlockedPractice: (optionalList(map.newlyUnlockedPractice) ?? [])
      .map((unlock) => readMap(unlock))
      .map(({ unlockId, title }) => ({ unlockId: text(unlockId), title: text(title) }))
      .filter(({ unlockId }) => unlockId),
  }
}
