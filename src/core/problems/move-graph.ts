import { type BoardPoint, type BoardRegion, type Move, opponentOf, pointNumber, type StoneColor } from '../go/stone.ts'
import type { JsonMap } from '../json.ts'
import { transformIds } from './orientation.ts'
import {
  ensure,
  type LocalizedTexts,
  requireEnumText,
  requireInt,
  requireItemObject,
  requireList,
  requireLocalizedTexts,
  requireNonEmptyString,
  requireObject,
  requirePreferredFlag,
  requireSha256Hex,
  requireStoneColor,
  requireStringList,
} from './strict-readers.ts'

/** What every query selects of a problem that `parseProblemContentEnvelope` shall read. */
export const problemContentFields = `
  problemId revision variantOrdinal canonicalContentHash transformId variantKey payloadHash
  content {
    specVersion requiredCapabilities optionalCapabilities
    meta {
      defaultLocale title { locale text } prompt { locale text } difficulty { code rank } problemType knowledgeTags
    }
    board {
      size rules { ko suicide }
      initialState { nextToPlay stones { color row col } koPoint { row col } captures { black white } }
    }
    objective { kind side successMode }
    solution {
      model rootNodeId autoReplyPolicy
      nodes {
        id actor terminal { outcome reason }
        edges { id move { kind color point { row col } } evaluation preferred toNodeId }
      }
    }
    presentation { focusRegion { top left bottom right } lastMove { row col } orientationPolicy }
  }`

/** A problem as the server hands it out, with what the server wants to hear again when it is answered. */
export interface ProblemContentEnvelope {
  readonly problemId: string
  readonly revision: number
  readonly variantKey: string
  readonly payloadHash: string
  readonly document: MoveGraphDocument
}

export interface MoveGraphDocument {
  readonly meta: MoveGraphMeta
  readonly board: MoveGraphBoard
  /** Who has to find the moves. */
  readonly side: StoneColor
  readonly solution: MoveGraphSolution
  readonly focusRegion: BoardRegion
  /** What the opponent has just played. */
  readonly lastMove?: BoardPoint | undefined
}

export interface MoveGraphMeta {
  readonly defaultLocale: string
  readonly title: LocalizedTexts
  readonly prompt: LocalizedTexts
  readonly difficultyCode: string
  readonly problemType: string
}

export const koRuleNames = ['simple', 'positional-superko', 'situational-superko'] as const
export type KoRuleName = (typeof koRuleNames)[number]
export const suicideRuleNames = ['forbidden', 'allowed'] as const
export type SuicideRuleName = (typeof suicideRuleNames)[number]

export interface MoveGraphBoard {
  readonly size: number
  readonly ko: KoRuleName
  readonly suicide: SuicideRuleName
  readonly nextToPlay: StoneColor
  readonly stones: readonly Move[]
}

/**
 * The solution: at a `user` node the player moves, an `auto` node answers with its preferred edge, and a node with an
 * outcome ends the line. Two lines may lead to the same node; none leads back.
 */
export interface MoveGraphSolution {
  readonly rootNodeId: string
  readonly nodes: ReadonlyMap<string, MoveGraphNode>
}

export interface MoveGraphNode {
  readonly id: string
  readonly actor?: 'user' | 'auto'
  readonly outcome?: 'solved' | 'failed'
  readonly edges: readonly MoveGraphEdge[]
}

/** A refutation loses; its line shows why, and ends as failed whatever its last node says. */
const moveEvaluations = ['best', 'acceptable', 'refutation'] as const
export type MoveEvaluation = (typeof moveEvaluations)[number]

export interface MoveGraphEdge {
  readonly id: string
  readonly move: MoveGraphMove
  readonly evaluation: MoveEvaluation
  readonly preferred: boolean
  readonly toNodeId: string
}

export interface MoveGraphMove {
  readonly color: StoneColor
  /** Missing for a pass. */
  readonly point?: BoardPoint
}

const moveGraph = 'problem.move-graph.v1'
const knownCapabilities = [moveGraph, 'problem.answer-path.v1']

export function parseProblemContentEnvelope(map: JsonMap): ProblemContentEnvelope {
  const revision = requireInt(map, 'revision')
  ensure(revision >= 1, 'revision must be positive')
  const ordinal = requireInt(map, 'variantOrdinal')
  ensure(ordinal >= 0 && ordinal <= 7, 'variantOrdinal must be 0..7')
  const problemId = requireNonEmptyString(map, 'problemId')
  requireSha256Hex(map, 'canonicalContentHash')
  requireEnumText(map, 'transformId', transformIds)
  return {
    problemId,
    revision,
    variantKey: requireNonEmptyString(map, 'variantKey'),
    payloadHash: requireSha256Hex(map, 'payloadHash'),
    document: parseMoveGraphDocument(requireObject(map, 'content')),
  }
}

function parseMoveGraphDocument(map: JsonMap): MoveGraphDocument {
  const version = requireInt(map, 'specVersion')
  ensure(version === 2, `Unsupported problem content version: ${version}`)
  const required = requireStringList(map, 'requiredCapabilities')
  ensure(required.includes(moveGraph), 'Move graph capability is required')
  const unknown = required.filter((capability) => !knownCapabilities.includes(capability))
  ensure(unknown.length === 0, `Unsupported required problem capabilities: ${unknown.join(',')}`)
  requireStringList(map, 'optionalCapabilities')

  const document = {
    meta: readMeta(requireObject(map, 'meta')),
    board: readBoard(requireObject(map, 'board')),
    side: readObjectiveSide(requireObject(map, 'objective')),
    solution: readSolution(requireObject(map, 'solution')),
    ...readPresentation(requireObject(map, 'presentation')),
  }
  validateMoveGraphDocument(document)
  return document
}

function readMeta(map: JsonMap): MoveGraphMeta {
  const difficulty = requireObject(map, 'difficulty')
  const defaultLocale = requireNonEmptyString(map, 'defaultLocale')
  const title = requireLocalizedTexts(map, 'title')
  const prompt = requireLocalizedTexts(map, 'prompt')
  const difficultyCode = requireNonEmptyString(difficulty, 'code')
  requireInt(difficulty, 'rank')
  const problemType = requireNonEmptyString(map, 'problemType')
  requireStringList(map, 'knowledgeTags')
  return { defaultLocale, title, prompt, difficultyCode, problemType }
}

function readBoard(map: JsonMap): MoveGraphBoard {
  const size = requireInt(map, 'size')
  ensure([9, 13, 19].includes(size), `Unsupported board size: ${size}`)
  const rules = requireObject(map, 'rules')
  const initial = requireObject(map, 'initialState')
  const nextToPlay = requireStoneColor(initial, 'nextToPlay')
  const stones = requireList(initial, 'stones').map((item) => {
    const stone = requireItemObject(item, 'stone')
    return { color: requireStoneColor(stone, 'color'), ...readPoint(stone) }
  })
  const taken = new Set<number>()
  for (const stone of stones) {
    checkPointOnBoard(stone, size)
    ensure(!taken.has(pointNumber(stone, size)), 'Duplicate initial stone point')
    taken.add(pointNumber(stone, size))
  }
  return {
    size,
    nextToPlay,
    stones,
    ko: requireEnumText(rules, 'ko', koRuleNames),
    suicide: requireEnumText(rules, 'suicide', suicideRuleNames),
  }
}

function readPoint(map: JsonMap): BoardPoint {
  const row = requireInt(map, 'row')
  return { column: requireInt(map, 'col'), row }
}

function readObjectiveSide(map: JsonMap): StoneColor {
  const kind = requireNonEmptyString(map, 'kind')
  const successMode = requireNonEmptyString(map, 'successMode')
  ensure(kind === 'best-sequence' && successMode === 'authored-solution', 'Unsupported problem objective')
  return requireStoneColor(map, 'side')
}

export function readSolution(map: JsonMap): MoveGraphSolution {
  const model = requireNonEmptyString(map, 'model')
  const policy = requireNonEmptyString(map, 'autoReplyPolicy')
  ensure(model === 'move-graph' && policy === 'preferred-edge', 'Unsupported problem solution model')
  const rootNodeId = requireNonEmptyString(map, 'rootNodeId')
  const nodes = new Map<string, MoveGraphNode>()
  for (const item of requireList(map, 'nodes')) {
    const node = readNode(requireItemObject(item, 'move node'))
    ensure(!nodes.has(node.id), `Duplicate move node ID: ${node.id}`)
    nodes.set(node.id, node)
  }
  return { rootNodeId, nodes }
}

function readNode(map: JsonMap): MoveGraphNode {
  const actor = map.actor == null ? undefined : requireEnumText(map, 'actor', ['user', 'auto'])
  const terminal = map.terminal == null ? undefined : requireObject(map, 'terminal')
  const outcome = terminal && requireEnumText(terminal, 'outcome', ['solved', 'failed'])
  ensure(!actor !== !outcome, 'Move node must be either playable or terminal')
  return { id: requireNonEmptyString(map, 'id'), actor, outcome, edges: requireList(map, 'edges').map(readEdge) }
}

function readEdge(item: unknown): MoveGraphEdge {
  const map = requireItemObject(item, 'move edge')
  return {
    id: requireNonEmptyString(map, 'id'),
    move: readMove(requireObject(map, 'move')),
    evaluation: requireEnumText(map, 'evaluation', moveEvaluations),
    preferred: requirePreferredFlag(map),
    toNodeId: requireNonEmptyString(map, 'toNodeId'),
  }
}

function readMove(map: JsonMap): MoveGraphMove {
  const kind = requireEnumText(map, 'kind', ['play', 'pass'])
  const point = map.point == null ? undefined : readPoint(requireItemObject(map.point, 'move point'))
  ensure((kind === 'play') === !!point, 'Play requires point and pass forbids point')
  return { color: requireStoneColor(map, 'color'), point }
}

function readPresentation(presentation: JsonMap): Pick<MoveGraphDocument, 'focusRegion' | 'lastMove'> {
  const map = requireObject(presentation, 'focusRegion')
  const focusRegion = {
    top: requireInt(map, 'top'),
    left: requireInt(map, 'left'),
    bottom: requireInt(map, 'bottom'),
    right: requireInt(map, 'right'),
  }
  requireEnumText(presentation, 'orientationPolicy', ['fixed', 'allow-dihedral'])
  const { lastMove } = presentation
  return { focusRegion, lastMove: lastMove == null ? undefined : readPoint(requireItemObject(lastMove, 'last move')) }
}

function checkPointOnBoard({ column, row }: BoardPoint, size: number): void {
  const inside = row >= 0 && row < size && column >= 0 && column < size
  ensure(inside, `Point is outside ${size} x ${size} board: ${row},${column}`)
}

function validateMoveGraphDocument({ board, side, solution, focusRegion, lastMove }: MoveGraphDocument): void {
  const { size } = board
  const { top, left, bottom, right } = focusRegion
  ensure(side === board.nextToPlay, 'Objective side must match nextToPlay')
  ensure(top >= 0 && left >= 0 && bottom < size && right < size, 'Focus region is outside board')
  ensure(bottom >= top && right >= left, 'Focus region is reversed')
  if (lastMove) checkPointOnBoard(lastMove, size)
  validateMoveGraph(solution, size, side)
}

function validateMoveGraph({ rootNodeId, nodes }: MoveGraphSolution, size: number, side: StoneColor): void {
  ensure(nodes.has(rootNodeId), 'Move graph root does not exist')
  const edgeIds = new Set<string>()
  for (const { id: nodeId, actor, edges } of nodes.values()) {
    ensure(!actor || edges.length > 0, `Non-terminal node has no edges: ${nodeId}`)
    ensure(!!actor || edges.length === 0, `Terminal node has edges: ${nodeId}`)
    const replies = edges.filter((edge) => edge.preferred).length
    ensure(actor !== 'auto' || replies === 1, `Auto node must have one preferred edge: ${nodeId}`)
    const mover = actor === 'user' ? side : opponentOf(side)
    const moves = new Set<number>()
    for (const { id, toNodeId, move } of edges) {
      ensure(!edgeIds.has(id), `Duplicate move edge ID: ${id}`)
      edgeIds.add(id)
      ensure(nodes.has(toNodeId), `Missing move node: ${toNodeId}`)
      ensure(move.color === mover, `Move color does not match actor: ${id}`)
      if (move.point) checkPointOnBoard(move.point, size)
      const number = move.point ? pointNumber(move.point, size) : -1
      ensure(!moves.has(number), `Duplicate move at node ${nodeId}`)
      moves.add(number)
    }
  }
  ensure(countReachable(rootNodeId, nodes) === nodes.size, 'Move graph contains unreachable nodes')
}

/** Without recursion: a line may be longer than the stack is deep. */
function countReachable(rootNodeId: string, nodes: MoveGraphSolution['nodes']): number {
  const onPath = new Set([rootNodeId])
  const reached = new Set(onPath)
  const open = [{ id: rootNodeId, next: 0 }]
  for (let at = open.at(-1); at; at = open.at(-1)) {
    const edge = nodes.get(at.id)!.edges[at.next++]
    if (!edge) {
      onPath.delete(at.id)
      open.pop()
      continue
    }
    const id = edge.toNodeId
    ensure(!onPath.has(id), 'Move graph contains a cycle')
    if (reached.has(id)) continue
    reached.add(id)
    onPath.add(id)
    open.push({ id, next: 0 })
  }
  return reached.size
}
