import { BoardPosition } from '../go/board-position.ts'

import type { GameKoRule } from '../go/rules.ts'
import type { BoardPoint, BoardRegion, Move, StoneColor } from '../go/stone.ts'
import {
  FormatError,
  isJsonMap,
  type JsonMap,
  optionalInt,
  optionalList,
  optionalMap,
  optionalText,
  readInt,
  readMap,
  readText,
} from '../json.ts'
import {
  type KoRuleName,
  koRuleNames,
  type ProblemContentEnvelope,
  type SuicideRuleName,
  suicideRuleNames,
} from './move-graph.ts'
import { orientPoint, orientRegion, type ProblemOrientation } from './orientation.ts'
import { orientSolution, parseSolutionNode, type SolutionNode, unfoldMoveGraph } from './solution.ts'
import type { LocalizedTexts } from './strict-readers.ts'

/** A problem to solve on the board, whichever way the server sent it. */
export interface Problem {
  readonly id: string
  /** A second name, which lists and pictures use. Of a problem handed out for one attempt it names the variant. */
  readonly slug: string
  readonly title: string
  readonly description: string
  /** The question in all its languages, when the server sent them. */
  readonly localizedPrompts: LocalizedTexts
  readonly boardSize: number
  readonly difficulty: string
  readonly problemType: string
  readonly playerToMove: StoneColor
  readonly initialStones: readonly Move[]
  /** What the opponent has just played, where the problem tells it. */
  readonly lastMove?: BoardPoint | undefined
  readonly focusRegion?: BoardRegion
  readonly solutionTree?: SolutionNode
  readonly rules: ProblemRules
  /** What the server wants to hear again with an answer. */
  readonly revision?: number | undefined
  readonly variantKey?: string
  readonly payloadHash?: string
  readonly sessionPosition?: PracticeSessionPosition
}

export interface ProblemRules {
  readonly koRule: GameKoRule
  readonly suicideAllowed: boolean
}

/** The ticket of a problem that belongs to a practice or review session of the server. */
export interface PracticeSessionPosition {
  readonly sessionId: string
  readonly sessionKind: string
  /** From 0. */
  readonly positionNo: number
  readonly problemCount: number
  readonly problemRevision: number
  readonly variantKey: string
  readonly payloadHash: string
  /** Made with the ticket: however often the answer is sent, it counts once. */
  readonly idempotencyKey: string
}

export function withSessionPosition(problem: Problem, sessionPosition: PracticeSessionPosition): Problem {
  return {
    ...problem,
    sessionPosition,
    revision: problem.revision ?? sessionPosition.problemRevision,
    variantKey: problem.variantKey ?? sessionPosition.variantKey,
  }
}

/** What names a problem in events and keys. */
export const problemKey = ({ slug, id }: Pick<Problem, 'slug' | 'id'>): string => slug || id

const koRules: Readonly<Record<KoRuleName, GameKoRule>> = {
  simple: 'simple',
  'positional-superko': 'positionalSuperko',
  'situational-superko': 'situationalSuperko',
}

const problemRules = (ko: KoRuleName, suicide: SuicideRuleName): ProblemRules => ({
  koRule: koRules[ko],
  suicideAllowed: suicide === 'allowed',
})

/** A question that is no problem of the catalogue: of a lesson, an exam, a game that is looked at again. */
export const boardQuestion = (
  question: Pick<Problem, 'id' | 'boardSize' | 'playerToMove' | 'initialStones'> & Partial<Problem>,
): Problem => ({
  slug: '',
  title: '',
  description: '',
  localizedPrompts: new Map(),
  difficulty: '',
  problemType: '',
  rules: problemRules('simple', 'forbidden'),
  ...question,
})

/** Reads a problem with its solution tree. What is missing takes its usual value; only wrong rules are refused. */
export function parseProblem(map: JsonMap): Problem {
  const tree = optionalMap(map.solutionTree, 'solutionTree')
  const region = optionalMap(map.focusRegion, 'focusRegion')
  const slug = optionalText(map.slug, 'slug')
  const id = optionalText(map.id, 'id') ?? ''
  return {
    id,
    slug: slug ?? '',
    title: pickProblemText(map, 'title', 'localizedTitle') || (slug ?? id).trim(),
    description: pickProblemText(map, 'description', 'localizedDescription'),
    localizedPrompts: new Map(),
    boardSize: optionalInt(map.boardSize, 'boardSize') ?? 19,
    difficulty: optionalText(map.difficulty, 'difficulty') ?? '',
    problemType: optionalText(map.type, 'type') ?? '',
    playerToMove: optionalText(map.playerToMove, 'playerToMove') === 'white' ? 'white' : 'black',
    initialStones: (optionalList(map.initialStones, 'initialStones') ?? []).map(parseProblemStone),
    lastMove: map.lastMove == null ? undefined : parsePoint(readMap(map.lastMove, 'last move')),
    focusRegion: region && parseFocusRegion(region),
    solutionTree: tree?.root == null ? undefined : parseSolutionNode(tree.root),
    rules: parseProblemRules(map.rules),
    revision: optionalInt(map.revision, 'revision'),
  }
}

function parseProblemStone(value: unknown): Move {
  const map = readMap(value, 'stone')
  return { ...parsePoint(map), color: readText(map.color, 'color') === 'white' ? 'white' : 'black' }
}

function parsePoint(map: JsonMap): BoardPoint {
  const row = readInt(map.row, 'row')
  return { column: readInt(map.col, 'col'), row }
}

function parseFocusRegion(map: JsonMap): BoardRegion {
  const line = (key: string) => Math.trunc(typeof map[key] === 'number' ? map[key] : 0)
  return { top: line('top'), left: line('left'), bottom: line('bottom'), right: line('right') }
}

function parseProblemRules(value: unknown): ProblemRules {
  if (value == null) return problemRules('simple', 'forbidden')
  if (!isJsonMap(value)) throw new FormatError('Problem rules must be an object')
  const read = <T extends string>(key: 'ko' | 'suicide', known: readonly T[], usual: T): T => {
    const name = (optionalText(value[key], key) ?? usual).trim().toLowerCase()
    const rule = known.find((text) => text === name)
    if (!rule) throw new FormatError(`Unsupported problem ${key} rule: ${name}`)
    return rule
  }
  return problemRules(read('ko', koRuleNames, 'simple'), read('suicide', suicideRuleNames, 'forbidden'))
}

/** The first of two texts that a person can read: a server without a translation sends its own key for the text. */
function pickProblemText(map: JsonMap, ...keys: readonly string[]): string {
  const texts = keys.map((key) => (optionalText(map[key], key) ?? '').trim())
  return texts.find((text) => text !== '' && !text.startsWith('problem.')) ?? ''
}

/** The problem of a move graph, as `parseProblemContentEnvelope` reads it. */
export function moveGraphToProblem({ document, ...envelope }: ProblemContentEnvelope): Problem {
  const { meta, board, focusRegion, solution } = document
  const inDefault = (texts: LocalizedTexts) => texts.get(meta.defaultLocale) ?? [...texts.values()][0]!
  return {
    id: envelope.problemId,
    slug: envelope.variantKey,
    title: inDefault(meta.title),
    description: inDefault(meta.prompt),
    localizedPrompts: meta.prompt,
    boardSize: board.size,
    difficulty: meta.difficultyCode,
    problemType: meta.problemType,
    playerToMove: board.nextToPlay,
    initialStones: board.stones,
    lastMove: document.lastMove,
    focusRegion,
    solutionTree: unfoldMoveGraph(solution),
    rules: problemRules(board.ko, board.suicide),
    revision: envelope.revision,
    variantKey: envelope.variantKey,
    payloadHash: envelope.payloadHash,
  }
}

/** The board to solve a problem on, before the first move. */
export function buildProblemPosition(problem: Problem): BoardPosition {
  return new BoardPosition(problem.boardSize, {
    toPlay: problem.playerToMove,
    stones: problem.initialStones,
    ...problem.rules,
  })
}

export function orientProblem(problem: Problem, orientation: ProblemOrientation): Problem {
  if (orientation === 'identity') return problem
  const { boardSize: size, focusRegion, lastMove, solutionTree } = problem
  return {
    ...problem,
    initialStones: problem.initialStones.map((stone) => orientPoint(stone, size, orientation)),
    lastMove: lastMove && orientPoint(lastMove, size, orientation),
    focusRegion: focusRegion && orientRegion(focusRegion, size, orientation),
    solutionTree: solutionTree && orientSolution(solutionTree, size, orientation),
  }
}
