import { layLadderMap } from '../../src/features/problem-modes/ladder/map/layout.ts'

/**
 * The way through one picture when the map is full: twelve groups pass every picture at the same places.
 * @param {number} row
 * @param {number} width
 * @param {number} height
 */
export function passing(row, width, height) {
  const { nodes, bands } = layLadderMap(1000, { width, height: 800 })
  const band = bands[row]
  if (!band) return []
  const foot = band.top + band.height
  return nodes
    .filter(({ y }) => y < foot + 120 && y > foot - 2 * height)
    .map(({ x, y }) => /** @type {const} */ ([x, y - foot + height]))
}
