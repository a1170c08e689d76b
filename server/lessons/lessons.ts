import type { Context } from '../context.ts'
import { Refusal } from '../refusal.ts'
import { complete, completed } from './completions.ts'
import {
  type AppLocale,
  type Course,
  contentLocaleFor,
  courseIn,
  type KnowledgeMap,
  lessonIn,
  mapIn,
  revisionOf,
} from './content.ts'

interface MapLesson {
  readonly courseSlug: string
  readonly releaseId: string
  readonly nodeKey: string
  readonly lessonSlug: string
}

const notFound = (code: string, what: string) => new Refusal(code, `There is no such ${what}`, { httpStatus: 404 })

const stateOf = (isCompleted: boolean, isOpen: boolean) => (isCompleted ? 'COMPLETED' : isOpen ? 'AVAILABLE' : 'LOCKED')

function mapNamed(slug: string, appLocale: AppLocale): ReturnType<typeof mapIn> {
  const map = mapIn(contentLocaleFor(appLocale))
  if (map.slug !== slug) throw notFound('KNOWLEDGE_MAP_NOT_FOUND', 'map')
  return map
}

/** Each step of the way opens the next one. */
function withStates(map: KnowledgeMap, done: ReadonlySet<string>) {
  let isOpen = true
  return map.nodes.map((node) => {
    const state = stateOf(done.has(node.key), isOpen)
    isOpen = state === 'COMPLETED'
    return { ...node, state }
  })
}

function nodeOf(map: KnowledgeMap, { releaseId, nodeKey, lessonSlug }: MapLesson) {
  if (map.releaseId !== releaseId) {
    throw new Refusal('KNOWLEDGE_MAP_CHANGED', 'This map has changed. Load it again.', { httpStatus: 409 })
  }
  const node = map.nodes.find(({ key }) => key === nodeKey) as
    | { lessonSlug: string; teachingLessonSlugs: string[]; freePractice?: { lessonSlug: string } }
    | undefined
  const slugs = node && [node.lessonSlug, ...node.teachingLessonSlugs, node.freePractice?.lessonSlug]
  if (!slugs?.includes(lessonSlug)) throw notFound('LESSON_NOT_FOUND', 'lesson on this step')
  return node
}

function lessonNamed(slug: string, appLocale: AppLocale) {
  const lesson = lessonIn(slug, contentLocaleFor(appLocale))
  if (!lesson) throw notFound('LESSON_NOT_FOUND', 'lesson')
  return lesson
}

export const queries = {
  async course({ slug, appLocale }: { slug: string; appLocale: AppLocale }, context: Context) {
    const course = courseIn(contentLocaleFor(appLocale))
    if (course.slug !== slug) return null
    const done = await completed(context, slug)
    const lessons = course.lessons.map((lesson) => ({
      ...lesson,
      contentRevision: revisionOf(lesson.slug),
      checksumSha256: course.checksumSha256,
      state: stateOf(
        done.has(lesson.slug),
        lesson.structure.prerequisiteSlugs.every((before) => done.has(before)),
      ),
    }))
    return { ...course, lessons }
  },

  lesson: ({ slug, appLocale }: { slug: string; appLocale: AppLocale }) => lessonNamed(slug, appLocale),

  publishedKnowledgeMaps({ appLocale }: { appLocale: AppLocale }) {
    const { contentRevision, checksumSha256, ...map } = mapIn(contentLocaleFor(appLocale))
    return [{ ...map, releaseNo: contentRevision, packageDigestSha256: checksumSha256 }]
  },

  async knowledgeMap({ slug, appLocale }: { slug: string; appLocale: AppLocale }, context: Context) {
    const map = mapNamed(slug, appLocale)
    return { ...map, nodes: withStates(map, await completed(context, slug)) }
  },

  knowledgeMapLesson({ input, appLocale }: { input: MapLesson; appLocale: AppLocale }) {
    nodeOf(mapNamed(input.courseSlug, appLocale), input)
    return lessonNamed(input.lessonSlug, appLocale)
  },
}

export const types = {
  Course: {
    lessons: ({ lessons }: Pick<Course, 'lessons'>, { includeRoles }: { includeRoles?: readonly string[] | null }) =>
      lessons.filter(({ structure }) => includeRoles?.includes(structure.role) ?? true),
  },
}

export const mutations = {
  async completeLesson({ input }: { input: { slug: string; lastStep: number } }, context: Context) {
    const { slug: courseSlug, lessons } = courseIn('en')
    const lesson = lessons.find(({ slug }) => slug === input.slug)
    if (!lesson) throw notFound('LESSON_NOT_FOUND', 'lesson')
    // Who has passed an exam or answered the problems of a practice, the server knows itself.
    if (['EXAM', 'PRACTICE'].includes(lesson.structure.role)) {
      throw new Refusal('LESSON_NOT_FINISHED', 'This is completed by its answers')
    }
    await complete(context, courseSlug, lesson.slug, input.lastStep)
    const next = lessons.find(({ sequence, structure }) => sequence > lesson.sequence && structure.role !== 'PRACTICE')
    return { state: 'COMPLETED', nextLessonSlug: next?.slug }
  },

  async completeKnowledgeMapLesson({ input }: { input: MapLesson & { lastStep: number } }, context: Context) {
    const map = mapNamed(input.courseSlug, 'EN')
    nodeOf(map, input)
    await complete(context, map.slug, input.nodeKey, input.lastStep)
    return { releaseId: map.releaseId, state: 'COMPLETED' }
  },
}
