import { BLACK, EDGE, EMPTY, WHITE } from './points.ts'

/**
 * The eight points around a point as one number of 16 bits: two bits each, in the order of STEPS, holding empty, black,
 * white or edge. What follows from them alone is looked up in tables.
 */
export const SURROUNDINGS = 1 << 16

export const neighbourIn = (surroundings: number, step: number): number => (surroundings >> (2 * step)) & 3

/** Whether all four neighbours are stones of a colour, or the edge. */
export function isEnclosed(surroundings: number, colour: number): boolean {
  for (let step = 0; step < 4; step++) {
    const neighbour = neighbourIn(surroundings, step)
    if (neighbour !== colour && neighbour !== EDGE) return false
  }
  return true
}

/** An enclosed point is a false eye when the enemy has two of its corners, or one at the edge of the board. */
function isEye(surroundings: number, colour: number): boolean {
  if (!isEnclosed(surroundings, colour)) return false
  let enemies = 0
  let edge = 0
  for (let step = 4; step < 8; step++) {
    const corner = neighbourIn(surroundings, step)
    if (corner === 3 - colour) enemies++
    else if (corner === EDGE) edge = 1
  }
  return enemies + edge < 2
}

function emptyNeighbours(surroundings: number): number {
  let count = 0
  for (let step = 0; step < 4; step++) if (neighbourIn(surroundings, step) === EMPTY) count++
  return count
}

/** The same surroundings with black and white exchanged. */
export const swapColours = (surroundings: number): number =>
  ((surroundings & 0x5555) << 1) | ((surroundings >> 1) & 0x5555)

const rotate = (ring: number): number => ((ring << 2) | (ring >> 6)) & 0xff
/** Exchanges left and right: for the neighbours, the second and the fourth. */
const mirror = (sides: number): number => (sides & 0x33) | ((sides & 0x0c) << 4) | ((sides & 0xc0) >> 4)
const mirrorCorners = (corners: number): number => rotate(rotate(rotate(mirror(corners))))

/** One number for all surroundings that are the same when turned or mirrored. */
export function canonical(surroundings: number): number {
  let sides = surroundings & 0xff
  let corners = surroundings >> 8
  let least = surroundings
  for (let turn = 0; turn < 4; turn++) {
    least = Math.min(least, (corners << 8) | sides, (mirrorCorners(corners) << 8) | mirror(sides))
    sides = rotate(sides)
    corners = rotate(corners)
  }
  return least
}

/** For which colour (bit 1 black, bit 2 white) a point with these surroundings is an eye that it should not fill. */
export const EYES = new Uint8Array(SURROUNDINGS)

/** How many of the four neighbours are empty. */
export const OPEN = new Uint8Array(SURROUNDINGS)

for (let surroundings = 0; surroundings < SURROUNDINGS; surroundings++) {
  EYES[surroundings] = (isEye(surroundings, BLACK) ? BLACK : 0) | (isEye(surroundings, WHITE) ? WHITE : 0)
  OPEN[surroundings] = emptyNeighbours(surroundings)
}
