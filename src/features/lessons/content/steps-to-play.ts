import type { LessonContent, LessonSegment } from './lesson.ts'
import { isInteractive } from './narration-script.ts'

const isPool = ({ variationPurpose }: LessonSegment): boolean => variationPurpose === 'coach-material-pool'

/** Stays the same for a day, so that a lesson which is opened again goes on as it was. */
export function dailyMaterialSeed(slug: string): number {
  let hash = 0x811c9dc5
  for (const text of ['anon', slug, new Date().toISOString().slice(0, 10)]) {
    for (let at = 0; at < text.length; at++) hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619)
    hash ^= 0x9e3779b9
  }
  return hash >>> 0
}

/** What a step is there for: to make curious, to show, to try, or to wrap up. */
export function outlineRole(step: LessonSegment, index: number, count: number): string {
  if (step.outlineSlot.trim()) return step.outlineSlot.trim()
  if (index === 0) return 'hook'
  if (index >= count - 1) return 'wrap'
  return isInteractive(step) ? 'try' : 'show'
}

const alone = (step: LessonSegment): LessonSegment => ({ ...step, variations: [], materialRefs: [] })

/** Other steps of the lesson that may stand in for this one: those that it names, and those with the same tag. */
export function expandMaterialPool({ slug, segments }: LessonContent, pool: LessonSegment): LessonSegment {
  const index = new Map(segments.filter(({ id }) => id.trim()).map((step) => [step.id, alone(step)]))
  const seen = new Set([pool.id, ...pool.variations.map(({ id }) => id)])
  const added: LessonSegment[] = []
  const add = (step: LessonSegment) => {
    seen.add(step.id)
    added.push(step)
  }
  for (const { lessonSlug, segmentId } of pool.materialRefs) {
    const step = [slug, ''].includes(lessonSlug.trim()) ? index.get(segmentId.trim()) : undefined
    if (step && !seen.has(step.id)) add(step)
  }
  const tags = new Set(pool.poolTags.map((tag) => tag.trim()).filter(Boolean))
  for (const step of index.values()) {
    const isOtherKind = pool.kind !== step.kind && [pool.kind, step.kind].includes('practice')
    if (!seen.has(step.id) && !isOtherKind && step.poolTags.some((tag) => tags.has(tag.trim()))) add(step)
  }
  return added.length === 0 ? pool : { ...pool, variations: [...pool.variations, ...added] }
}

/** The steps of a lesson as they are played today: where one may be asked in several ways, the day decides. */
export function lessonStepsToPlay(lesson: LessonContent): readonly LessonSegment[] {
  const { slug, segments } = lesson
  const seed = dailyMaterialSeed(slug)
  return segments.map((step, index) => {
    const { variations } = isPool(step) ? expandMaterialPool(lesson, step) : { variations: [] }
    const candidates = [step, ...variations]
    const chosen = candidates.length > 1 ? (seed + (index + 1) * 2_654_435_761) % candidates.length : 0
    return { ...alone(candidates[chosen]!), outlineSlot: outlineRole(step, index, segments.length) }
  })
}
