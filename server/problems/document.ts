import { createHash } from 'node:crypto'
import { clamp } from '#core/clamp.ts'
import { type BoardPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { type AppUiLocale, appUiLocales } from '#core/l10n/locale.ts'
import { type ProblemContentEnvelope, parseProblemContentEnvelope } from '#core/problems/move-graph.ts'
import { orientPoint, transformIds } from '#core/problems/orientation.ts'
import { moveGraphToProblem, type Problem } from '#core/problems/problem.ts'
import type { SolutionNode } from '#core/problems/solution.ts'
import { type Answer, gradeOfId, grades, type ProblemBody } from './body.ts'
import { inAllLanguages, promptOf, tagsOfProblem, titleOf } from './texts.ts'

/** A problem as it is handed out: turned or mirrored in one of eight ways, so that nobody learns it by its corner. */
export interface Variant {
  readonly problemId: string
  /** The place of its orientation among `transformIds`. */
  readonly ordinal: number
}

export const variantKeyOf = ({ problemId, ordinal }: Variant): string => `${problemId}:${ordinal}`

/** The problem's own id, whether the app names it by that or by a variant of it. */
export const problemIdOf = (key: string): string => key.trim().split(':')[0]!

export const namesIn = (names: string): string[] => names.match(/../g) ?? []

export const pointOf = (name: string): BoardPoint => ({
  column: name.charCodeAt(0) - 97,
  row: name.charCodeAt(1) - 97,
})

export const playerColor = ({ toPlay }: ProblemBody): StoneColor => (toPlay === 'b' ? 'black' : 'white')

export const stonesOf = (problem: ProblemBody) =>
  (['black', 'white'] as const).flatMap((color) => namesIn(problem[color]).map((name) => ({ ...pointOf(name), color })))

const nameOf = ({ column, row }: BoardPoint): string => String.fromCharCode(97 + column, 97 + row)

/** The problem as it lies on the board in one of its orientations. */
export function turned(problem: ProblemBody, ordinal: number): ProblemBody {
  if (ordinal === 0) return problem
  const turn = (names: string) =>
    namesIn(names)
      .map((name) => nameOf(orientPoint(pointOf(name), problem.size, transformIds[ordinal]!)))
      .join('')
  const turnAnswer = ([move, verdict, reply, next]: Answer): Answer => {
    if (!reply) return [turn(move), verdict]
    return next ? [turn(move), verdict, turn(reply), next.map(turnAnswer)] : [turn(move), verdict, turn(reply)]
  }
  return {
    ...problem,
    black: turn(problem.black),
    white: turn(problem.white),
    target: turn(problem.target),
    region: turn(problem.region),
    ...(problem.last && { last: turn(problem.last) }),
    tree: problem.tree.map(turnAnswer),
  }
}

const evaluations = { '!': 'best', '+': 'acceptable', '-': 'refutation' } as const

interface Edge {
  readonly id: string
  readonly move: { readonly kind: 'play'; readonly color: StoneColor; readonly point: { row: number; col: number } }
  readonly evaluation: 'best' | 'acceptable' | 'refutation'
  readonly preferred: boolean
  readonly toNodeId: string
}

interface Node {
  readonly id: string
  readonly actor?: 'user' | 'auto'
  readonly terminal?: { readonly outcome: 'solved' | 'failed'; readonly reason: string }
  readonly edges: Edge[]
}

/** The solution as a graph: the player's moves, the opponent's answers, and how each line ends. */
function nodesOf(problem: ProblemBody): Node[] {
  const side = playerColor(problem)
  const nodes: Node[] = []
  let edges = 0
  const add = (node: Omit<Node, 'id' | 'edges'>): Node => {
    const added = { id: `n${nodes.length}`, ...node, edges: [] }
    nodes.push(added)
    return added
  }
  const link = (
    from: Node,
    name: string,
    color: StoneColor,
    evaluation: Edge['evaluation'],
    isMain: boolean,
    to: Node,
  ) => {
    const { row, column } = pointOf(name)
    const move = { kind: 'play' as const, color, point: { row, col: column } }
    from.edges.push({ id: `e${edges++}`, move, evaluation, preferred: isMain, toNodeId: to.id })
  }
  const addAnswers = (node: Node, answers: readonly Answer[]) => {
    for (const [move, verdict, reply, next] of answers) {
      const end = { terminal: { outcome: verdict === '-' ? 'failed' : 'solved', reason: 'authored' } } as const
      const after = add(reply ? { actor: 'auto' } : end)
      link(node, move, side, evaluations[verdict], verdict === '!', after)
      if (!reply) continue
      const answered = add(next ? { actor: 'user' } : end)
      link(after, reply, opponentOf(side), 'best', true, answered)
      if (next) addAnswers(answered, next)
    }
  }
  addAnswers(add({ actor: 'user' }), problem.tree)
  return nodes
}

const movesIn = (answers: readonly Answer[]): string[] =>
  answers.flatMap(([move, , reply, next]) => [move, ...(reply ? [reply] : []), ...movesIn(next ?? [])])

/** All stones and moves, with a line of air around them. */
export function focusOf({ size, black, white, tree }: ProblemBody) {
  const points = [...namesIn(black + white), ...movesIn(tree)].map(pointOf)
  const rows = points.map(({ row }) => row)
  const columns = points.map(({ column }) => column)
  return {
    top: Math.max(0, Math.min(...rows) - 1),
    left: Math.max(0, Math.min(...columns) - 1),
    bottom: Math.min(size - 1, Math.max(...rows) + 1),
    right: Math.min(size - 1, Math.max(...columns) + 1),
  }
}

/** Of a big board at least so many lines are shown: a few stones that fill the picture are hard to place. */
const fewestLines = 8

/** The part of the board to show. */
export function viewOf(problem: ProblemBody) {
  const { size } = problem
  const { top, left, bottom, right } = focusOf(problem)
  if (size < 19) return { top, left, bottom, right }
  const widen = (low: number, high: number) => {
    const missing = Math.max(0, fewestLines - 1 - (high - low))
    const first = clamp(low - Math.floor(missing / 2), 0, size - 1 - (high - low) - missing)
    return [first, first + (high - low) + missing] as const
  }
  const [first, last] = widen(top, bottom)
  const [start, end] = widen(left, right)
  return { top: first, left: start, bottom: last, right: end }
}

const digestOf = (value: unknown) => createHash('sha256').update(JSON.stringify(value)).digest('hex')

/** What is on the board and what solves it. Texts may be mended without a running attempt noticing. */
function positionOf(problem: ProblemBody) {
  const side = playerColor(problem)
  const stones = stonesOf(problem).map(({ color, row, column }) => ({ color, row, col: column }))
  return {
    board: {
      size: problem.size,
      rules: { ko: 'simple', suicide: 'forbidden' },
      initialState: { nextToPlay: side, stones, koPoint: null, captures: { black: 0, white: 0 } },
    },
    objective: { kind: 'best-sequence', side, successMode: 'authored-solution' },
    solution: { model: 'move-graph', rootNodeId: 'n0', autoReplyPolicy: 'preferred-edge', nodes: nodesOf(problem) },
  }
}

const wirePoint = ({ row, column }: BoardPoint) => ({ row, col: column })

/**
 * A problem with all that the app needs to play it and the server to judge the answer: a `LadderProblemV2`. `turn` is its
 * place in a series, which decides about its story.
 */
export function envelopeOf(problem: ProblemBody, ordinal = 0, locale: AppUiLocale = 'en', turn?: number) {
  const shown = turned(problem, ordinal)
  const position = positionOf(shown)
  const grade = gradeOfId(problem.id)
  return {
    problemId: problem.id,
    revision: problem.revision ?? 1,
    variantOrdinal: ordinal,
    canonicalContentHash: digestOf(ordinal === 0 ? position : positionOf(problem)),
    transformId: transformIds[ordinal]!,
    variantKey: variantKeyOf({ problemId: problem.id, ordinal }),
    payloadHash: digestOf(position),
    content: {
      specVersion: 2,
      requiredCapabilities: ['problem.move-graph.v1'],
      optionalCapabilities: [],
      meta: {
        defaultLocale: appUiLocales[locale].tag,
        title: inAllLanguages((each) => titleOf(problem, each)),
        prompt: inAllLanguages((each) => promptOf(problem, each, turn)),
        difficulty: { code: grade, rank: grades.indexOf(grade) },
        problemType: problem.kind,
        knowledgeTags: tagsOfProblem(problem),
      },
      ...position,
      presentation: {
        focusRegion: viewOf(shown),
        lastMove: shown.last ? wirePoint(pointOf(shown.last)) : null,
        orientationPolicy: 'allow-dihedral',
      },
    },
  }
}

/** The same, read as the app reads it. */
export function handedOut(
  problem: ProblemBody,
  ordinal = 0,
  locale: AppUiLocale = 'en',
  turn?: number,
): Problem & Required<Pick<Problem, 'solutionTree'>> & Pick<ProblemContentEnvelope, 'payloadHash'> {
  const envelope = parseProblemContentEnvelope(envelopeOf(problem, ordinal, locale, turn))
  const read = moveGraphToProblem(envelope)
  return { ...read, payloadHash: envelope.payloadHash, solutionTree: read.solutionTree! }
}

const wireNode = ({ move, children, ...node }: SolutionNode): object => ({
  ...node,
  move: move ? wirePoint(move) : null,
  children: children.map(wireNode),
})

/** A problem as plain JSON with its solution as a tree, for the modes that ask for single problems. */
export function plainProblem(problem: ProblemBody, locale: AppUiLocale, turn?: number) {
  const { id, title, description, boardSize, difficulty, problemType, playerToMove, ...read } = handedOut(
    problem,
    0,
    locale,
    turn,
  )
  return {
    id,
    slug: id,
    title,
    description,
    boardSize,
    difficulty,
    type: problemType,
    playerToMove,
    initialStones: read.initialStones.map(({ color, ...point }) => ({ ...wirePoint(point), color })),
    focusRegion: read.focusRegion,
    lastMove: read.lastMove ? wirePoint(read.lastMove) : null,
    rules: { ko: 'simple', suicide: 'forbidden' },
    solutionTree: { root: wireNode(read.solutionTree) },
  }
}

/** A problem as lists show it. */
export function summaryOf(problem: ProblemBody, locale: AppUiLocale) {
  return {
    id: problem.id,
    slug: problem.id,
    title: titleOf(problem, locale),
    boardSize: problem.size,
    difficulty: gradeOfId(problem.id),
    type: problem.kind,
    collection: '',
    collectionTitle: '',
    moveCount: playerMoves(problem.tree),
    reviewed: true,
  }
}

/** How many moves the player makes on the main line. */
export function playerMoves(tree: readonly Answer[]): number {
  const next = tree[0]?.[3]
  return next ? 1 + playerMoves(next) : 1
}
