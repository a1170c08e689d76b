import {
  isJsonMap,
  type JsonMap,
  jsonMapOrEmpty,
  jsonMapsIn,
  optionalInt,
  optionalList,
  optionalText,
  readMap,
} from '../json.ts'

/** A problem in a list. */
export interface ProblemSummary {
  readonly id: string
  readonly slug: string
  readonly title: string
  readonly boardSize: number
  readonly difficulty: string
  readonly type: string
  readonly collection: string
  readonly collectionTitle: string
  readonly moveCount: number
  readonly reviewed: boolean
  /** Problems that look alike have the same one. */
  readonly family?: string | undefined
  /** Where it comes from, and the move of the player's own game that it was made of. */
  readonly source?: string
  readonly sourceGameRecordId?: string
  readonly sourceMoveNumber?: number
}

export function parseProblemSummary(value: unknown): ProblemSummary {
  const map = readMap(value, 'problem')
  const text = (key: string) => optionalText(map[key], key) ?? ''
  return {
    id: text('id'),
    slug: text('slug'),
    title: realText(text('title'), text('localizedTitle')) || text('slug').trim() || text('id').trim(),
    boardSize: optionalInt(map.boardSize, 'boardSize') ?? 19,
    difficulty: text('difficulty'),
    type: text('type'),
    collection: text('collection'),
    collectionTitle: realText(text('collectionTitle'), text('localizedCollectionTitle')),
    moveCount: optionalInt(map.moveCount, 'moveCount') ?? 0,
    reviewed: map.reviewed === true,
    family: optionalText(map.family, 'family'),
    ...sourceOf(map),
  }
}

/** A server without a translation sends its own key, such as `problem.12.title`. */
const realText = (...texts: readonly string[]): string =>
  texts.map((text) => text.trim()).find((text) => text !== '' && !/^problem\..*\./s.test(text)) ?? ''

const sourceOf = (map: JsonMap) => ({
  source: optionalText(map.source, 'source'),
  sourceGameRecordId: optionalText(map.sourceGameRecordId, 'sourceGameRecordId'),
  sourceMoveNumber: optionalInt(map.sourceMoveNumber, 'sourceMoveNumber'),
})

/** A problem that the player got wrong and has not solved since. */
export interface ReviewProblemItem extends ProblemSummary {
  readonly wrongCount: number
  readonly lastWrongAtEpochMs: number
}

export interface ReviewProblemPage {
  readonly items: readonly ReviewProblemItem[]
  readonly hasNextPage: boolean
  readonly endCursor?: string
}

export function parseReviewProblemPage(map: JsonMap): ReviewProblemPage {
  const info = jsonMapOrEmpty(map.pageInfo)
  const edges = jsonMapsIn(map.edges)
  return {
    items: edges.map((edge) => parseReviewProblemItem(jsonMapOrEmpty(edge.node))),
    hasNextPage: info.hasNextPage === true,
    endCursor: optionalText(info.endCursor, 'endCursor'),
  }
}

function parseReviewProblemItem(map: JsonMap): ReviewProblemItem {
  return {
    id: optionalText(map.problemId, 'problemId') ?? '',
    slug: '',
    title: optionalText(map.title, 'title') ?? '',
    boardSize: optionalInt(map.boardSize, 'boardSize') ?? 19,
    difficulty: optionalText(map.difficulty, 'difficulty') ?? '',
    type: optionalText(map.problemType, 'problemType') ?? '',
    collection: '',
    collectionTitle: '',
    moveCount: 0,
    reviewed: true,
    ...sourceOf(map),
    wrongCount: optionalInt(map.wrongCount, 'wrongCount') ?? 0,
    lastWrongAtEpochMs: optionalInt(map.lastWrongAtEpochMs, 'lastWrongAtEpochMs') ?? 0,
  }
}

/** What a problem or an answer is about: an idea such as the ladder. */
export interface TagCount {
  readonly tagSlug: string
  readonly tagNameZh: string
  readonly count: number
}

const readTagCounts = (value: unknown): TagCount[] =>
  (optionalList(value, 'tags') ?? []).filter(isJsonMap).map((map) => ({
    tagSlug: optionalText(map.tagSlug, 'tagSlug') ?? '',
    tagNameZh: optionalText(map.tagNameZh, 'tagNameZh') ?? '',
    count: optionalInt(map.count, 'count') ?? 0,
  }))

export interface ReviewStats {
  readonly activeCount: number
  readonly totalWrongCount: number
  readonly byTag: readonly TagCount[]
}

export const parseReviewStats = (map: JsonMap): ReviewStats => ({
  activeCount: optionalInt(map.activeCount, 'activeCount') ?? 0,
  totalWrongCount: optionalInt(map.totalWrongCount, 'totalWrongCount') ?? 0,
  byTag: readTagCounts(map.byTag),
})

/** A grade of problems with how far the player has come in it. */
export interface GradeLevel {
  readonly level: string
  readonly label: string
  readonly tags: readonly TagCount[]
  readonly totalCount: number
  readonly solvedCount: number
  readonly remainingCount: number
  /** Whether the server told how many are solved: it can't for somebody it doesn't know. */
  readonly progressKnown: boolean
}

export function parseGradeLevel(map: JsonMap): GradeLevel {
  const level = optionalText(map.level, 'level') ?? ''
  return {
    level,
    label: optionalText(map.label, 'label') ?? level,
    tags: readTagCounts(map.tags),
    totalCount: optionalInt(map.totalCount, 'totalCount') ?? 0,
    solvedCount: optionalInt(map.solvedCount, 'solvedCount') ?? 0,
    remainingCount: optionalInt(map.remainingCount, 'remainingCount') ?? 0,
    progressKnown: typeof map.solvedCount === 'number',
  }
}

export interface KnowledgePracticeTag {
  readonly slug: string
  readonly name: string
  readonly practiceProblemCount: number
  readonly recentAttemptCount: number
  /** From 0 to 1, once the player has tried enough of them. */
  readonly recentAccuracy?: number
}

export interface KnowledgePracticeCatalog {
  readonly windowDays: number
  readonly minAttemptsForAccuracy: number
  readonly tags: readonly KnowledgePracticeTag[]
}

export function parseKnowledgePracticeCatalog(map: JsonMap): KnowledgePracticeCatalog {
  const tags = (optionalList(map.tags, 'tags') ?? []).filter(isJsonMap).map((tag) => {
    const slug = (optionalText(tag.slug, 'slug') ?? '').trim()
    return {
      slug,
      name: (optionalText(tag.name, 'name') ?? '').trim() || slug,
      practiceProblemCount: optionalInt(tag.practiceProblemCount, 'practiceProblemCount') ?? 0,
      recentAttemptCount: optionalInt(tag.recentAttemptCount, 'recentAttemptCount') ?? 0,
      recentAccuracy: typeof tag.recentAccuracy === 'number' ? tag.recentAccuracy : undefined,
    }
  })
  return {
    windowDays: optionalInt(map.windowDays, 'windowDays') ?? 30,
    minAttemptsForAccuracy: optionalInt(map.minAttemptsForAccuracy, 'minAttemptsForAccuracy') ?? 5,
    tags: tags.filter((tag) => tag.slug !== '' && tag.practiceProblemCount > 0),
  }
}
