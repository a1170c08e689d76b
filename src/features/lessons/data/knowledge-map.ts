import {
  type JsonMap,
  optionalMap,
  optionalNumber,
  optionalText,
  optionalTextForm,
  readInt,
  readMap,
  readNumber,
  readText,
  textForm,
} from '#core/json.ts'

/** A published map of topics: the puzzle path is one. */
export interface KnowledgeMap {
  readonly slug: string
  readonly releaseId: string | undefined
  readonly nodes: readonly KnowledgeMapNode[]
  readonly puzzles: readonly KnowledgeMapPuzzle[]
}

export interface KnowledgeMapNode {
  readonly key: string
  readonly lessonSlug: string
  readonly title: string | undefined
  /** "AVAILABLE", "IN_PROGRESS", "COMPLETED" or "LOCKED". */
  readonly state: string | undefined
  readonly sequence: number
  readonly teachingLessonSlugs: readonly string[]
  readonly freePractice: KnowledgeMapFreePractice | undefined
}

export interface KnowledgeMapFreePractice {
  readonly lessonSlug: string | undefined
  readonly groupSize: number
  readonly groupCount: number
}

export interface KnowledgeMapPuzzle {
  readonly lessonSlug: string
  readonly segmentKey: string
  readonly hints: readonly string[]
}

/** A map as the catalogue lists it. */
export interface PublishedKnowledgeMap {
  readonly slug: string
  readonly releaseId: string | undefined
}

const text = (value: unknown): string => optionalTextForm(value) ?? ''
const maps = (value: unknown): readonly JsonMap[] => (Array.isArray(value) ? value.map((item) => readMap(item)) : [])

export function parseKnowledgeMap(map: JsonMap): KnowledgeMap {
  return {
    slug: text(map.slug),
    releaseId: optionalText(map.releaseId, 'releaseId'),
    nodes: maps(map.nodes).map(parseNode),
    puzzles: maps(map.puzzles).map(parsePuzzle),
  }
}

const parseNode = (map: JsonMap): KnowledgeMapNode => ({
  key: text(map.key),
  lessonSlug: text(map.lessonSlug),
  title: optionalText(map.title, 'title'),
  state: optionalText(map.state, 'state'),
  sequence: Math.trunc(optionalNumber(map.sequence, 'sequence') ?? 0),
  teachingLessonSlugs: Array.isArray(map.teachingLessonSlugs)
    ? map.teachingLessonSlugs.map((slug) => readText(slug, 'teachingLessonSlugs'))
    : [],
  freePractice: map.freePractice == null ? undefined : parseFreePractice(readMap(map.freePractice, 'freePractice')),
})

const parseFreePractice = (map: JsonMap): KnowledgeMapFreePractice => ({
  lessonSlug: optionalText(map.lessonSlug, 'lessonSlug'),
  groupSize: readInt(map.groupSize, 'groupSize'),
  groupCount: readInt(map.groupCount, 'groupCount'),
})

function parsePuzzle(map: JsonMap): KnowledgeMapPuzzle {
  readNumber(map.sequence, 'sequence')
  const { hints } = optionalMap(map.problem, 'problem') ?? {}
  return {
    lessonSlug: text(map.lessonSlug),
    segmentKey: text(map.segmentKey),
    hints: Array.isArray(hints) ? hints.map(textForm) : [],
  }
}

export function parsePublishedMap(map: JsonMap): PublishedKnowledgeMap {
  readNumber(map.releaseNo, 'releaseNo')
  return { slug: readText(map.slug, 'slug'), releaseId: optionalText(map.releaseId, 'releaseId') }
}
