import { randomBitsFrom } from '../random.ts'

/** What all positions of one board size share. Points are numbered row by row from the top left corner. */
export interface Grid {
  /** Four for each point: left, right, up, down. Beyond the edge lies the cell after the last point. */
  readonly neighbours: Int32Array
  /** The two halves of a random 64-bit key for each point with each content of its cell; 0 for an empty one. */
  readonly highKeys: Int32Array
  readonly lowKeys: Int32Array
}

const grids = new Map<number, Grid>()

export function gridOf(size: number): Grid {
  let grid = grids.get(size)
  if (!grid) {
    grid = makeGrid(size)
    grids.set(size, grid)
  }
  return grid
}

function makeGrid(size: number): Grid {
  const points = size * size
  const neighbours = new Int32Array(points * 4).fill(points)
  const highKeys = new Int32Array(points * 3)
  const lowKeys = new Int32Array(points * 3)
  for (let point = 0; point < points; point++) {
    const column = point % size
    if (column > 0) neighbours[point * 4] = point - 1
    if (column < size - 1) neighbours[point * 4 + 1] = point + 1
    if (point >= size) neighbours[point * 4 + 2] = point - size
    if (point < points - size) neighbours[point * 4 + 3] = point + size
    for (const stone of [1, 2]) {
      highKeys[point * 3 + stone] = randomBits()
      lowKeys[point * 3 + stone] = randomBits()
    }
  }
  return { neighbours, highKeys, lowKeys }
}

export const randomBits = randomBitsFrom(24301)
