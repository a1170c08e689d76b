import { createHash } from 'node:crypto'
import { readFileSync } from 'node:fs'
import { BoardPosition } from '#core/go/board-position.ts'
import { type Move, opponentOf } from '#core/go/stone.ts'
import type { JsonMap } from '#core/json.ts'
import { appUiLocales, type CourseContentLocale, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import { type Answer, findProblem, type ProblemBody } from '../problems/body.ts'
import { envelopeOf, playerColor, pointOf, stonesOf } from '../problems/document.ts'
import { promptOf, tagsOfProblem } from '../problems/texts.ts'
import { type MediaUse, Narration } from './narration.ts'

/** The language on the wire, as the app asks for it. Lessons exist in two. */
export type AppLocale = (typeof appUiLocales)[keyof typeof appUiLocales]['wireValue']

export const contentLocaleFor = (locale: AppLocale): CourseContentLocale => {
  const known = Object.keys(appUiLocales) as (keyof typeof appUiLocales)[]
  return contentLocaleOf(known.find((each) => appUiLocales[each].wireValue === locale) ?? 'en')
}

export interface CourseEntry {
  readonly slug: string
  readonly title: string
  readonly sequence: number
  readonly structure: {
    readonly role: 'TEACHING' | 'PRACTICE' | 'ACTIVITY' | 'EXAM'
    readonly parentSlug: string | null
    readonly prerequisiteSlugs: readonly string[]
  }
}

export interface Course {
  readonly slug: string
  readonly contentRevision: number
  readonly lessons: readonly CourseEntry[]
}

export interface KnowledgeMap {
  readonly slug: string
  readonly releaseId: string
  readonly contentRevision: number
  readonly nodes: readonly { readonly key: string; readonly sequence: number; readonly lessonSlug: string }[]
}

/** A step of a lesson as far as the server itself looks at it. */
export interface Segment {
  readonly key: string
  readonly body?: string
  readonly correctText?: string
  readonly board: {
    readonly size: number
    readonly stones: readonly { readonly point: { readonly x: number; readonly y: number }; readonly color: string }[]
  }
  readonly question?: {
    readonly __typename: 'LessonPointQuestion' | 'LessonChoiceQuestion'
    readonly prompt?: string
    readonly playerColor?: string
    readonly correctPoints?: readonly { readonly x: number; readonly y: number }[]
    readonly answerGraph?: JsonMap
  }
  readonly boardSequence?: { readonly beats: readonly { readonly key: string; readonly narration?: string }[] }
  readonly encounterJson?: string
  readonly variations?: readonly Segment[]
  /** Where it uses the lesson's recordings. */
  readonly media?: readonly MediaUse[]
}

export interface Lesson {
  readonly slug: string
  readonly revision: number
  readonly title: string
  readonly sections: readonly { readonly key: string; readonly title: string; readonly segments: readonly Segment[] }[]
  readonly media?: readonly object[]
}

interface Practice {
  readonly slug: string
  readonly parentSlug: string
  readonly problemIds: readonly string[]
}

const folder = new URL('../../content/lessons/', import.meta.url)
const textOf = (name: string): string => readFileSync(new URL(`${name}.json`, folder), 'utf8')

/** Made when first asked for, and kept: what is served does not change while the server runs. */
function once<T>(make: (key: string) => T): (key: string) => T {
  const made = new Map<string, T>()
  return (key) => {
    if (!made.has(key)) made.set(key, make(key))
    return made.get(key)!
  }
}

const fileOf = once((name) => JSON.parse(textOf(name)))

/** One language of a text or of a whole document. */
export function inLanguage<T>(value: T, locale: CourseContentLocale): T {
  const { tag } = courseContentLocales[locale]
  const pick = (part: unknown): unknown => {
    if (Array.isArray(part)) return part.map(pick)
    if (typeof part !== 'object' || part === null) return part
    if ('zh-CN' in part && 'en' in part) return part[tag]
    return Object.fromEntries(Object.entries(part).map(([name, inner]) => [name, pick(inner)]))
  }
  return pick(value) as T
}

/** The documents name the language that they are in, and a digest that changes with every word. */
const sealed = <T extends object>(document: T, locale: CourseContentLocale) => ({
  ...document,
  resolvedContentLocale: courseContentLocales[locale].wireValue,
  checksumSha256: createHash('sha256').update(JSON.stringify(document)).digest('hex'),
})

const inBoth = <T extends object>(make: (locale: CourseContentLocale) => T) => {
  const documents = once((locale) => sealed(make(locale as CourseContentLocale), locale as CourseContentLocale))
  return (locale: CourseContentLocale) => documents(locale)
}

export const courseIn = inBoth((locale) => inLanguage(fileOf('course') as Course, locale))
export const mapIn = inBoth((locale) => inLanguage(fileOf('map') as KnowledgeMap, locale))

/** The questions of each exam, which the app gets without their answers. */
export interface Exam {
  readonly slug: string
  readonly title: string
  readonly passScore: number
  readonly segments: readonly Segment[]
  readonly media: readonly object[]
}

const exams = once((key): readonly Exam[] => {
  const locale = key as CourseContentLocale
  return inLanguage(fileOf('exams') as readonly Omit<Exam, 'media'>[], locale).map((exam) => {
    const narration = new Narration(locale)
    return { ...exam, segments: narration.of(exam.segments), media: narration.media }
  })
})
export const examsIn = (locale: CourseContentLocale): readonly Exam[] => exams(locale)

const practices: () => readonly Practice[] = () => fileOf('practices')

/** The exercises of a lesson; undefined for a lesson that is something else. */
export const practiceNamed = (slug: string) => practices().find((each) => each.slug === slug)

const lessons = once((key) => {
  const [slug, locale] = key.split(' ') as [string, CourseContentLocale]
  const entry = courseIn(locale).lessons.find((lesson) => lesson.slug === slug)
  const practice = practiceNamed(slug)
  if (practice) return sealed(practiceLesson(practice, locale), locale)
  if (entry?.structure.role !== 'TEACHING') return undefined
  return sealed(spoken(inLanguage(fileOf(`teaching/${slug}`) as Lesson, locale), locale), locale)
})

function spoken(lesson: Lesson, locale: CourseContentLocale): Lesson {
  const narration = new Narration(locale)
  const sections = lesson.sections.map((section) => ({ ...section, segments: narration.of(section.segments) }))
  return { ...lesson, sections, media: narration.media }
}

/** A lesson with all its steps; undefined for what is none, such as an exam. */
export const lessonIn = (slug: string, locale: CourseContentLocale) =>
  /^[a-z0-9-]+$/.test(slug) ? lessons(`${slug} ${locale}`) : undefined

/** Counts up when exercises are handed out in another form, or one takes the place of another. */
const practiceForm = 2

const problemsOf = ({ problemIds }: Practice) => problemIds.flatMap((id) => findProblem(id) ?? [])

/** Counts up with everything that changes in a lesson: a device shows its copy at once as long as it is the newest. */
export const revisionOf = once((slug) => {
  const { contentRevision } = courseIn('en')
  const practice = practiceNamed(slug)
  if (!practice) return contentRevision
  return problemsOf(practice).reduce((sum, { revision = 1 }) => sum + revision - 1, contentRevision + practiceForm)
})

/** The problems that a lesson is practised with, as a lesson of their own. */
function practiceLesson(practice: Practice, locale: CourseContentLocale): Lesson {
  const { slug, parentSlug } = practice
  const parent = courseIn(locale).lessons.find((lesson) => lesson.slug === parentSlug)!
  const problems = problemsOf(practice)
  return {
    slug,
    revision: revisionOf(slug),
    title: parent.title,
    sections: [{ key: 'main', title: parent.title, segments: problems.map((problem) => stepOf(problem, locale)) }],
  }
}

const wire = ({ column, row }: { column: number; row: number }) => ({ x: column, y: row })

const boardOf = (size: number, stones: readonly Move[]) => ({
  size,
  allowUserMoves: false,
  stones: stones.map(({ color, ...point }) => ({ point: wire(point), color })),
  marks: [],
})

const isRight = ([, verdict]: Answer) => verdict !== '-'

/** The moves of both sides on the way that the authors think best. */
function bestLine(answers: readonly Answer[]): readonly string[] {
  const [move, , reply, next = []] = answers.find(isRight) ?? []
  return move ? [move, ...(reply ? [reply, ...bestLine(next)] : [])] : []
}

/** The solution, a board for each move. */
function solutionOf(problem: ProblemBody) {
  const { size } = problem
  const position = new BoardPosition(size, { stones: stonesOf(problem) })
  const boards = [position.listPlacedStones()]
  let color = playerColor(problem)
  for (const { column, row } of bestLine(problem.tree).map(pointOf)) {
    position.tryPlayStone(column, row, color)
    boards.push(position.listPlacedStones())
    color = opponentOf(color)
  }
  const frames = boards.map((stones, moveNumber) => ({ board: boardOf(size, stones), moveNumber }))
  return { playbackVersion: 1, intervalMs: 1400, frames, beats: [] }
}

function stepOf(problem: ProblemBody, locale: CourseContentLocale): Segment {
  const prompt = promptOf(problem, locale)
  return {
    key: problem.id,
    kind: 'practice',
    body: prompt,
    board: boardOf(problem.size, stonesOf(problem)),
    question: {
      __typename: 'LessonPointQuestion',
      kind: 'POINT',
      prompt,
      playerColor: playerColor(problem),
      correctPoints: problem.tree.filter(isRight).map(([move]) => wire(pointOf(move))),
      answerGraph: envelopeOf(problem, 0, locale).content.solution,
      answerRevealSequence: solutionOf(problem),
    },
    poolTags: tagsOfProblem(problem),
  } as Segment
}
