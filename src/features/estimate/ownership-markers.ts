import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import type { BoardMark } from '#ui/board/board-view.tsx'

/** Whose a point is; nobody's without a colour. */
export interface OwnershipMarker extends BoardPoint {
  readonly color?: StoneColor
  /** How sure that is, from 0 to 1. */
  readonly strength: number
}

/** The same as a board shows it. */
export const ownershipMarks = (...known: Parameters<typeof ownershipMarkers>): BoardMark[] =>
  ownershipMarkers(...known).map(({ column, row, ...owner }) => ({ column, row, type: 'owner', owner }))

const settledFrom = 0.1

/** Marks the points that belong to another side than the stone on them shows, row by row. */
export function ownershipMarkers(
  size: number,
  showNeutral: boolean,
  ownership: readonly number[],
  stones: readonly Move[],
): OwnershipMarker[] {
  if (ownership.length < size * size) return []
  const stoneAt = new Map(stones.map(({ column, row, color }) => [`${column},${row}`, color]))
  const markers: OwnershipMarker[] = []
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      const value = ownership[row * size + column]!
      const strength = Math.min(Math.abs(value), 1)
      const stone = stoneAt.get(`${column},${row}`)
      const color = value > 0 ? 'black' : 'white'
      if (strength < settledFrom) {
        if (showNeutral && !stone) markers.push({ column, row, strength: 1 })
      } else if (color !== stone) markers.push({ column, row, color, strength })
    }
  }
  return markers
}
