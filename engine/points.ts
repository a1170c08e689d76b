/**
 * Points are numbers on a board with an edge around it. A row is always 20 long, whatever the board's size, so that
 * neighbours lie at fixed distances and the edge on the right is the one on the left of the next row.
 */
export const ROW = 20
export const POINTS = 21 * ROW + 1
export const LARGEST_BOARD = 19

export const EMPTY = 0
export const BLACK = 1
export const WHITE = 2
export const EDGE = 3

/** No stone can stand on point 0, so it means a pass, or no point at all. */
export const PASS = 0

/** The four neighbours, then the four diagonal ones, each group clockwise. */
export const STEPS = Int32Array.of(-ROW, 1, ROW, -1, 1 - ROW, 1 + ROW, ROW - 1, -1 - ROW)

export const pointAt = (x: number, y: number): number => (y + 1) * ROW + x + 1
export const columnOf = (point: number): number => (point % ROW) - 1
export const rowOf = (point: number): number => Math.floor(point / ROW) - 1
