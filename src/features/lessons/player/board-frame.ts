import type { BoardRegion } from '#core/go/stone.ts'
import { cropExtent } from '#ui/board/shape/extent.ts'

/** What is seen of a board: a line more than the part that a step is about, so that one sees where it goes on. */
export const shownExtent = (boardSize: number, region: BoardRegion | undefined): BoardRegion =>
  cropExtent(boardSize, region ?? null, 1)

/** Few lines have large stones: those at the edge need more wood around them. As a share of the board's side. */
export const paddingAround = ({ left, right }: BoardRegion): number => Math.max(0.065, 0.65 / (right - left + 1.3))
