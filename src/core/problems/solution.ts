import { type BoardPoint, type Move, opponentOf, type StoneColor, samePoint } from '../go/stone.ts'
import { type JsonMap, optionalFlag, optionalList, optionalMap, optionalText, readMap } from '../json.ts'
import type { MoveGraphSolution } from './move-graph.ts'
import { orientPoint, type ProblemOrientation } from './orientation.ts'
import { ensure } from './strict-readers.ts'

/** A move of the solution with what may follow. The root has no move. */
export interface SolutionNode {
  readonly move?: BoardPoint
  readonly color?: StoneColor
  /** The authors' own continuation: what the opponent answers, and what a hint shows. */
  readonly preferred: boolean
  /** `solved` or `failed` where the line ends. */
  readonly result?: string
  /** `best`, `acceptable` or `refutation`. */
  readonly evaluation?: string
  readonly children: readonly SolutionNode[]
}

/** Reads a tree as the server sends it; a move without a full point is none. */
export function parseSolutionNode(value: unknown): SolutionNode {
  const map = readMap(value, 'solution node')
  const color = optionalText(map.color, 'color')
  return {
    move: readMove(optionalMap(map.move, 'move')),
    color: color === 'black' || color === 'white' ? color : undefined,
    preferred: optionalFlag(map.preferred, 'preferred') ?? false,
    result: optionalText(map.result, 'result') || undefined,
    evaluation: optionalText(map.evaluation, 'evaluation') || undefined,
    children: (optionalList(map.children, 'children') ?? []).map(parseSolutionNode),
  }
}

function readMove(map?: JsonMap): BoardPoint | undefined {
  return map && typeof map.row === 'number' && typeof map.col === 'number'
    ? { column: map.col, row: map.row }
    : undefined
}

/** The tree of all lines of a graph. Passes, and what follows them, are left out. */
export function unfoldMoveGraph({ rootNodeId, nodes }: MoveGraphSolution): SolutionNode {
  const unfolded = new Map<string, readonly SolutionNode[]>()
  const nodeOf = (id: string) => {
    const node = nodes.get(id)
    ensure(!!node, `Missing move node: ${id}`)
    return node!
  }
  // Lines that meet share what follows.
  const childrenOf = (id: string, path: ReadonlySet<string>): readonly SolutionNode[] => {
    ensure(!path.has(id), 'Problem move graph contains a cycle')
    const known = unfolded.get(id)
    if (known) return known
    const onPath = new Set(path).add(id)
    const children = nodeOf(id).edges.flatMap(({ move, preferred, evaluation, toNodeId }): SolutionNode[] => {
      if (!move.point) return []
      const result = nodeOf(toNodeId).outcome
      const children = childrenOf(toNodeId, onPath)
      return [{ move: move.point, color: move.color, preferred, evaluation, result, children }]
    })
    unfolded.set(id, children)
    return children
  }
  return { preferred: false, result: nodeOf(rootNodeId).outcome, children: childrenOf(rootNodeId, new Set()) }
}

export function orientSolution(node: SolutionNode, size: number, orientation: ProblemOrientation): SolutionNode {
  return {
    ...node,
    move: node.move && orientPoint(node.move, size, orientation),
    children: node.children.map((child) => orientSolution(child, size, orientation)),
  }
}

const movesOf = (node: SolutionNode, color: StoneColor) =>
  node.children.filter((child) => child.color === color && child.move)

const loses = (node: SolutionNode) => node.evaluation === 'refutation' || node.result === 'failed'

/** What the opponent answers by itself: the authors' choice, else the first move they know. */
function pickChildMove(node: SolutionNode, color: StoneColor): SolutionNode | undefined {
  const moves = movesOf(node, color)
  return moves.find((child) => child.preferred) ?? moves[0]
}

/** The same for the player's own side, whom no hint may lead into a losing line. */
export function pickHintMove(node: SolutionNode, color: StoneColor): SolutionNode | undefined {
  const moves = movesOf(node, color).filter((child) => !loses(child))
  return moves.find((child) => child.preferred) ?? moves[0]
}

function findChildMove(node: SolutionNode, point: BoardPoint, color: StoneColor): SolutionNode | undefined {
  return movesOf(node, color).find((child) => samePoint(child.move!, point))
}

const hasChildOfColour = (node: SolutionNode, color: StoneColor): boolean => movesOf(node, color).length > 0

export type BranchOutcome = 'continuePlay' | 'solved' | 'failed'

/** How things stand after a move that the solution knows and the answers to it. */
function branchOutcome(reached: SolutionNode, chosen: SolutionNode): BranchOutcome {
  for (const result of ['failed', 'solved'] as const) {
    if (chosen.result === result || reached.result === result) return result
  }
  const goesOn = reached.result || hasChildOfColour(reached, 'black') || hasChildOfColour(reached, 'white')
  return goesOn ? 'continuePlay' : 'solved'
}

/** What a move of the player leads to. */
export interface SolutionStep {
  readonly chosen: SolutionNode
  /** The opponent's answers in their order; the caller plays them on the board at its own pace. */
  readonly replies: readonly SolutionNode[]
  /** The last of these moves: the player goes on from here. */
  readonly reached: SolutionNode
  /** Whether the player has left the right way, with this move or an earlier one; such a line never solves. */
  readonly refuted: boolean
  readonly outcome: BranchOutcome
}

/** Undefined when the solution does not know the move: a wrong answer. */
export function followMove(
  node: SolutionNode,
  point: BoardPoint,
  player: StoneColor,
  refutedBefore = false,
): SolutionStep | undefined {
  const chosen = findChildMove(node, point, player)
  if (!chosen) return undefined
  const replies: SolutionNode[] = []
  let reached = chosen
  for (let reply = pickChildMove(chosen, opponentOf(player)); reply; reply = pickChildMove(reply, opponentOf(player))) {
    replies.push(reply)
    reached = reply
  }
  const refuted = refutedBefore || chosen.evaluation === 'refutation'
  const outcome = branchOutcome(reached, chosen)
  return { chosen, replies, reached, refuted, outcome: refuted && outcome === 'solved' ? 'failed' : outcome }
}

/** What the last of the player's own moves leads to; undefined when the solution does not know one of them. */
export function followPath(
  root: SolutionNode,
  player: StoneColor,
  path: readonly (BoardPoint | undefined)[],
): SolutionStep | undefined {
  let step: SolutionStep | undefined
  for (const point of path) {
    if (!point || (step && step.outcome !== 'continuePlay')) return undefined
    step = followMove(step?.reached ?? root, point, player, step?.refuted)
    if (!step) return undefined
  }
  return step
}

/** The player's right moves after those that both sides have played in turn; none where the solution does not know those. */
export function rightMovesAfter(root: SolutionNode, player: StoneColor, moves: readonly Move[]): readonly BoardPoint[] {
  let node = root
  for (const { color, ...point } of moves) {
    const next = findChildMove(node, point, color)
    if (!next || loses(next)) return []
    node = next
  }
  return movesOf(node, player).flatMap((child) => (loses(child) ? [] : child.move!))
}

/** Whether the player's own moves, in their order, solve the problem. Moves after the end of a line make it fail. */
export function judgeAnswerPath(root: SolutionNode, player: StoneColor, path: readonly BoardPoint[]): BranchOutcome {
  return path.length === 0 ? 'continuePlay' : (followPath(root, player, path)?.outcome ?? 'failed')
}
