import { clamp } from '#core/clamp.ts'
import { starPointsFor } from '#core/go/star-points.ts'
import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import type { Problem } from '#core/problems/problem.ts'
import type { SolutionNode } from '#core/problems/solution.ts'
import { cameraShot } from '#ui/board/shape/camera.ts'
import { contains, isWholeBoard } from '#ui/board/shape/extent.ts'
import type { ViewBox } from '#ui/board/shape/use-box.ts'
import { boundsOf, focusWindow, isOnBoard } from './focus-window.ts'

type Shown = Pick<Problem, 'boardSize' | 'initialStones' | 'focusRegion' | 'solutionTree' | 'problemType'>

interface Moves {
  readonly right: BoardPoint[]
  /** Wrong moves, each with what answers it. */
  readonly wrong: (readonly [move: BoardPoint, answers: readonly BoardPoint[]])[]
}

const pointsIn = (nodes: readonly SolutionNode[]): BoardPoint[] =>
  nodes.flatMap(({ move, children }) => [...(move ? [move] : []), ...pointsIn(children)])

function movesIn(node: SolutionNode, moves: Moves = { right: [], wrong: [] }): Moves {
  for (const child of node.children) {
    const { move } = child
    if (move && child.evaluation === 'refutation') moves.wrong.push([move, pointsIn(child.children)])
    else {
      if (move) moves.right.push(move)
      movesIn(child, moves)
    }
  }
  return moves
}

/**
 * The part of the board that a problem is about, with all its stones and answers; undefined: the whole board. Wrong moves
 * need no room, but whoever can make one sees how it is answered.
 */
export function problemRegion(problem: Shown, tilted: boolean): BoardRegion | undefined {
  const { boardSize: size, solutionTree, problemType } = problem
  // In an opening the best move may lie far from all stones.
  if ((!tilted && size !== 19) || problemType === 'opening') return undefined
  const { right, wrong } = solutionTree ? movesIn(solutionTree) : { right: [], wrong: [] }
  const points = [...problem.initialStones, ...right].filter((point) => isOnBoard(point, size))
  const region = regionAround(problem, points, tilted)
  const answers = wrong.flatMap(([move, points]) => (region && contains(region, move) ? points : []))
  return region && boundsOf([...cornersOf(region), ...answers])
}

function regionAround({ boardSize: size, focusRegion }: Shown, points: readonly BoardPoint[], tilted: boolean) {
  if (focusRegion) {
    const line = (value: number) => clamp(value, 0, size - 1)
    const corners = cornersOf(focusRegion).map(({ row, column }) => ({ row: line(row), column: line(column) }))
    const region = boundsOf([...corners, ...points])!
    if (!isWholeBoard(region, size)) return region
    if (!tilted) return undefined
  }
  return focusWindow(size, points, { widest: 16, fewest: tilted ? 1 : 2 })
}

const cornersOf = ({ top, left, bottom, right }: BoardRegion): BoardPoint[] => [
  { row: top, column: left },
  { row: bottom, column: right },
]

/** A part of a big board without a star point tells nobody where it lies: this one reaches to the nearest. */
export function withStarPoint(region: BoardRegion, size: number): BoardRegion {
  const stars = starPointsFor(size)
  if (size !== 19 || stars.some((star) => contains(region, star))) return region
  const gap = (line: number, low: number, high: number) => Math.max(low - line, line - high, 0)
  const distance = ({ column, row }: BoardPoint) =>
    gap(column, region.left, region.right) + gap(row, region.top, region.bottom)
  const nearest = stars.reduce((best, star) => (distance(star) < distance(best) ? star : best))
  return {
    top: Math.min(region.top, nearest.row),
    left: Math.min(region.left, nearest.column),
    bottom: Math.max(region.bottom, nearest.row),
    right: Math.max(region.right, nearest.column),
  }
}

/**
 * How often a tilted board is turned, clockwise, so that what happens lies in front of the player. Where it lies at more
 * than one side of the board, the side comes to the front that lets `box` show it larger.
 */
export function turnsToFront(
  region: BoardRegion | undefined,
  size: number,
  box: Pick<ViewBox, 'width' | 'height'>,
  paddingFraction: number,
): number {
  if (!region || size <= 1) return 0
  const margin = Math.min(Math.floor(size / 5), 2)
  const isLast = (line: number) => line >= size - 1 - margin
  const turns = [
    ...(isLast(region.bottom) ? [0] : []),
    ...(region.left <= margin ? [3] : []),
    ...(isLast(region.right) ? [1] : []),
    ...(region.top <= margin ? [2] : []),
  ]
  const scaleOf = (turns: number) => cameraShot(box, size, region, turns, paddingFraction).projection.side
  // Nothing is turned for a hair's breadth.
  return turns.reduce((best, next) => (scaleOf(next) > 1.03 * scaleOf(best) ? next : best), turns[0] ?? 0)
}
