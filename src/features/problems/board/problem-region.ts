import { clamp } from '#core/clamp.ts'
import { starPointsFor } from '#core/go/star-points.ts'
import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import type { Problem } from '#core/problems/problem.ts'
import type { SolutionNode } from '#core/problems/solution.ts'
import { contains, isWholeBoard } from '#ui/board/shape/extent.ts'
import { boundsOf, focusWindow, isOnBoard } from './focus-window.ts'

type Shown = Pick<Problem, 'boardSize' | 'initialStones' | 'focusRegion' | 'solutionTree'>

function movesIn(node: SolutionNode | undefined): BoardPoint[] {
  const points: BoardPoint[] = []
  const open = node ? [node] : []
  for (let next = open.pop(); next; next = open.pop()) {
    if (next.move) points.push(next.move)
    open.push(...next.children)
  }
  return points
}

/** The part of the board that a problem is about, with all its stones and answers; undefined: the whole board. */
export function problemRegion(problem: Shown, tilted: boolean): BoardRegion | undefined {
  const { boardSize: size, focusRegion } = problem
  if (!tilted && size !== 19) return undefined
  const points = [...problem.initialStones, ...movesIn(problem.solutionTree)]
  if (focusRegion) {
    const line = (value: number) => clamp(value, 0, size - 1)
    const corners = [
      { row: line(focusRegion.top), column: line(focusRegion.left) },
      { row: line(focusRegion.bottom), column: line(focusRegion.right) },
    ]
    const region = boundsOf([...corners, ...points.filter((point) => isOnBoard(point, size))])!
    if (!isWholeBoard(region, size)) return region
    if (!tilted) return undefined
  }
  return focusWindow(size, points, { widest: 16, fewest: tilted ? 1 : 2 })
}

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

/** How often a tilted board is turned, clockwise, so that what happens lies in front of the player. */
export function turnsToFront(region: BoardRegion | undefined, size: number): number {
  if (!region || size <= 1) return 0
  const margin = Math.min(Math.floor(size / 5), 2)
  const isNear = (low: number, high: number) => [low <= margin, high >= size - 1 - margin] as const
  const [top, bottom] = isNear(region.top, region.bottom)
  const [left, right] = isNear(region.left, region.right)
  if (bottom) return 0
  if (left && !right) return 3
  if (right && !left) return 1
  return top ? 2 : 0
}
