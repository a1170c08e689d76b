import type { Move } from '#core/go/stone.ts'
import { gradeOfId, grades, type ProblemBody, problemsOf } from '#server/problems/body.ts'
import { tagsOfProblem } from '#server/problems/texts.ts'
import { CHAPTERS } from './check.ts'
import { localized, segmentOf } from './documents.ts'
import type { Lesson, Line, Pair, Step } from './source.ts'

// The course tree, the map of the puzzle path, the exams, and practice lessons made of problems.

const STAGES: Readonly<Record<(typeof CHAPTERS)[number], string>> = {
  forest: 'enlightenment',
  stone: 'enlightenment',
  bronze: 'pe-stage-1',
  winter: 'pe-stage-1',
  sky: 'pe-stage-1',
}

interface Exam {
  readonly slug: string
  readonly after: string
  readonly examKey: string
  readonly title: Pair
  readonly passScore: number
  /** Lessons, the place of the question among theirs, and the task where its claim does not tell it. The board is turned. */
  readonly questions: readonly string[]
}

export const EXAMS: readonly Exam[] = [
  {
    slug: 'exam-first-steps',
    after: 'stone',
    examKey: 'go-enlightenment-graduation-9x9',
    title: { en: 'Graduation exam', zh: '启蒙毕业考试' },
    passScore: 7,
    questions: [
      'forest-03:3',
      'forest-06:2',
      'forest-09:1',
      'stone-02:3',
      'stone-04:1',
      'stone-05:2',
      'stone-06:3',
      'stone-07:2',
      'stone-08:2',
      'stone-09:1',
    ],
  },
  {
    slug: 'exam-open-sky',
    after: 'sky',
    examKey: 'go-open-sky-final',
    title: { en: 'Final exam', zh: '结业考试' },
    passScore: 7,
    questions: [
      'bronze-01:3',
      'bronze-03:2',
      'bronze-04:2',
      'bronze-05:2',
      'bronze-08:1:race',
      'winter-02:2',
      'winter-03:1',
      'winter-05:1',
      'winter-06:2',
      'winter-07:1',
    ],
  },
]

const CAPTURE_GAME = { slug: 'capture-game', after: 'forest-07', title: { en: 'The capture game', zh: '吃子棋' } }
const groupSize = 5
const mostGroups = 3
/** How many grades a problem may be from the level of its lesson. */
const farthest = 8

/** What the first lessons need: a single stone, several, stones at the edge, a move between nothing but enemies. */
const shapes: Readonly<Record<string, (problem: ProblemBody) => boolean>> = {
  one: ({ target }) => target.length === 2,
  several: ({ target }) => target.length > 2,
  edge: ({ target, size }) => pointsOf(target).some((point) => point.some((line) => line === 0 || line === size - 1)),
  inside: ({ tree, toPlay, black, white, size }) => {
    const [[column, row]] = pointsOf(tree[0]![0]) as [[number, number]]
    const taken = new Set(pointsOf(toPlay === 'b' ? white : black).map(String))
    return [-1, 1].every((step) =>
      [
        [column + step, row],
        [column, row + step],
      ].every((point) => taken.has(String(point)) || point.some((line) => line < 0 || line >= size)),
    )
  },
}

const pointsOf = (names: string): number[][] =>
  (names.match(/../g) ?? []).map((name) => [name.charCodeAt(0) - 97, name.charCodeAt(1) - 97])

/**
 * Problems for each lesson that names their kind, by the slug of the lesson: `live`, or `capture+save`, which take turns.
 * Words after it are techniques and shapes that a problem has to have. A lesson with too few of them has none.
 */
export function practiceLessons(lessons: readonly Lesson[]) {
  const used = new Set<string>()
  const practices = new Map<string, { slug: string; groupCount: number; problemIds: string[] }>()
  const gradeOf = ({ id }: ProblemBody) => grades.indexOf(gradeOfId(id))
  lessons.forEach(({ slug, practice }, index) => {
    const [kinds, ...words] = practice.split(' ') as [string, ...string[]]
    // The course leads evenly from 30k to 12k.
    const level = Math.floor((index * 18) / (lessons.length - 1))
    const distance = (problem: ProblemBody): number => Math.abs(gradeOf(problem) - level)
    const isAbout = (problem: ProblemBody): boolean => {
      const tags: readonly string[] = tagsOfProblem(problem)
      return words.every((word) => shapes[word]?.(problem) ?? tags.includes(word))
    }
    const fitting = grades
      .flatMap((grade) => [...problemsOf(grade).values()])
      .filter((problem) => kinds.split('+').includes(problem.kind) && isAbout(problem) && !used.has(problem.id))
      .filter((problem) => distance(problem) <= farthest)
      .sort((one, other) => distance(one) - distance(other))
    const families = new Set<string>()
    const different = fitting.filter(({ family }) => {
      if (!family) return true
      const isNew = !families.has(family)
      families.add(family)
      return isNew
    })
    const groupCount = Math.min(mostGroups, Math.floor(different.length / groupSize))
    if (groupCount === 0) return
    const ofKinds = kinds.split('+').map((kind) => different.filter((problem) => problem.kind === kind))
    const inTurn = different.flatMap((_, turn) => ofKinds.flatMap((problems) => problems[turn] ?? []))
    const chosen = inTurn.slice(0, groupCount * groupSize).sort((one, other) => gradeOf(one) - gradeOf(other))
    for (const { id } of chosen) used.add(id)
    practices.set(slug, { slug: `${slug}-practice`, groupCount, problemIds: chosen.map(({ id }) => id) })
  })
  return practices
}

const prompts = {
  capture: { en: 'Catch stones before they escape.', zh: '抓住对方的棋子，别让它跑掉。' },
  save: { en: 'Save your stones in danger.', zh: '救出有危险的棋子。' },
  kill: { en: 'Kill the surrounded group.', zh: '杀死被包围的棋。' },
  live: { en: 'Make your group live.', zh: '把自己的棋做活。' },
  race: { en: 'Win the capturing race.', zh: '赢下这场对杀。' },
} satisfies Readonly<Record<string, Pair>>

const TURN: Readonly<Record<'black' | 'white', Pair>> = {
  black: { en: 'Black to play.', zh: '黑先。' },
  white: { en: 'White to play.', zh: '白先。' },
}

const asked = (color: 'black' | 'white', task: Pair): Pair => ({
  en: `${TURN[color].en} ${task.en}`,
  zh: `${TURN[color].zh}${task.zh}`,
})

const TASKS: Readonly<Record<string, Pair>> = {
  takes: { en: 'Capture in one move.', zh: '一手吃子。' },
  catch: prompts.capture,
  atari: { en: 'Put two groups in atari at once.', zh: '双打吃。' },
  joins: { en: 'Connect your stones.', zh: '连上自己的棋。' },
  save: prompts.save,
  live: prompts.live,
  kill: prompts.kill,
}

/** The questions of an exam: those of the lessons, turned upside down, with a plain prompt. */
export function examSegments({ slug, questions }: Exam, lessons: readonly Lesson[]) {
  return questions.map((name, index) => {
    const [lesson, place, kind] = name.split(':')
    const step = lessons.find((each) => each.slug === lesson)!.steps.filter(({ question }) => question)[
      Number(place) - 1
    ]
    const task = kind
      ? prompts[kind as keyof typeof prompts]
      : step?.claims.map(({ word }) => TASKS[word]).find(Boolean)
    if (!step?.question || !task || step.question.choices.length > 0)
      throw new Error(`${slug}: ${name} cannot be asked in an exam`)
    return segmentOf(turned(step, asked(step.question.color, task)), `${slug}-${index + 1}`)
  })
}

function turned(step: Step, text: Pair): Step {
  const last = step.size - 1
  const turn = <Point extends { column: number; row: number }>(point: Point): Point => ({
    ...point,
    column: last - point.column,
    row: last - point.row,
  })
  const start: Move[] = step.start.map(turn)
  const lines = step.question!.lines.map((line): Line => ({ ...line, points: line.points.map(turn) }))
  const { battle: _, ...rest } = step
  return {
    ...rest,
    others: [],
    start,
    frames: [{ text, stones: start, marks: [], pulse: [], moves: [] }],
    question: { color: step.question!.color, any: false, lines, choices: [] },
  }
}

export function courseOf(lessons: readonly Lesson[], revision: number) {
  const practices = practiceLessons(lessons)
  const practiceOf = (slug: string) => {
    const practice = practices.get(slug)
    return practice && { practice: { lessonSlug: practice.slug, groupSize, groupCount: practice.groupCount } }
  }
  const entries: object[] = []
  let teaching = ''
  const add = (slug: string, title: Pair, structure: object) =>
    entries.push({
      slug,
      title: localized(title),
      sequence: entries.length + 1,
      structure: { parentSlug: null, prerequisiteSlugs: teaching ? [teaching] : [], ...structure },
    })
  for (const chapter of CHAPTERS) {
    const stageKey = STAGES[chapter]
    for (const { slug, title } of lessons.filter((lesson) => lesson.slug.startsWith(`${chapter}-`))) {
      add(slug, title, { stageKey, role: 'TEACHING', ...practiceOf(slug) })
      teaching = slug
      if (slug !== CAPTURE_GAME.after) continue
      add(CAPTURE_GAME.slug, CAPTURE_GAME.title, {
        stageKey,
        role: 'ACTIVITY',
        activity: { kind: 'CAPTURE_GO', tier: 1, completeOn: 'WIN' },
      })
    }
    for (const { slug, title, after, examKey, passScore, questions } of EXAMS) {
      if (after === chapter)
        add(slug, title, { stageKey, role: 'EXAM', exam: { examKey, itemCount: questions.length, passScore } })
    }
  }
  for (const [parentSlug, practice] of practices) {
    const { title } = lessons.find(({ slug }) => slug === parentSlug)!
    add(practice.slug, title, {
      stageKey: STAGES[parentSlug.split('-')[0] as (typeof CHAPTERS)[number]],
      role: 'PRACTICE',
      parentSlug,
      prerequisiteSlugs: [parentSlug],
      ...practiceOf(parentSlug),
    })
  }
  return {
    slug: 'studio-interactive',
    title: localized({ en: 'Learn Go', zh: '学围棋' }),
    summary: localized({ en: 'From your first stone to whole games.', zh: '从第一颗子，到下完一盘棋。' }),
    contentRevision: revision,
    lessons: entries,
  }
}

/** Sixty nodes, one for each lesson. */
export function mapOf(lessons: readonly Lesson[], revision: number) {
  const practices = practiceLessons(lessons)
  const nodes = lessons.map(({ slug, title }, index) => {
    const practice = practices.get(slug)
    return {
      key: slug,
      lessonSlug: slug,
      title: localized(title),
      scope: slug.split('-')[0],
      sequence: index + 1,
      teachingLessonSlugs: [slug],
      ...(practice && {
        freePractice: { lessonSlug: practice.slug, groupSize, groupCount: practice.groupCount },
      }),
    }
  })
  return {
    slug: 'puzzle-path',
    title: localized({ en: 'Puzzle path', zh: '闯关之路' }),
    releaseId: `puzzle-path-${revision}`,
    contentRevision: revision,
    mapSchemaVersion: 1,
    themeKey: 'seasons',
    nodes,
    edges: nodes.slice(1).map(({ key }, index) => ({ fromKey: nodes[index]!.key, toKey: key, type: 'NEXT' })),
  }
}
