import { neighbourPoints } from './board-groups.ts'
import type { BoardPosition } from './board-position.ts'
import { countsTerritory, type GameRule } from './rules.ts'
import { type BoardPoint, numberedPoint, pointNumber, type StoneColor } from './stone.ts'

/** What a side has on the board at the end of a game. */
export interface SideCount {
  readonly stones: number
  /** Empty points, and those of dead stones, that only this side's stones enclose. */
  readonly territory: number
  /** Its own stones that were dead. */
  readonly dead: number
}

type BySide<T> = Readonly<Record<StoneColor, T>>

/** Counts a finished board once its dead stones are off it. Regions between both colours belong to nobody. */
export function countBoard(position: BoardPosition, deadStones: readonly BoardPoint[] = []): BySide<SideCount> {
  const { size } = position
  const count = { black: { stones: 0, territory: 0, dead: 0 }, white: { stones: 0, territory: 0, dead: 0 } }
  const dead = new Set<number>()
  for (const point of deadStones) {
    const color = position.stoneAt(point.column, point.row)
    const number = pointNumber(point, size)
    if (!color || dead.has(number)) continue
    dead.add(number)
    count[color].dead++
  }
  const stoneAt = (point: BoardPoint) =>
    dead.has(pointNumber(point, size)) ? undefined : position.stoneAt(point.column, point.row)

  const seen = new Set<number>()
  for (let number = 0; number < size * size; number++) {
    const start = numberedPoint(number, size)
    const stone = stoneAt(start)
    if (stone) count[stone].stones++
    if (stone || seen.has(number)) continue
    seen.add(number)
    const region = [start]
    const borders = new Set<StoneColor>()
    // The list grows while it is walked.
    for (const point of region) {
      for (const next of neighbourPoints(size, point)) {
        const color = stoneAt(next)
        if (color) borders.add(color)
        else if (!seen.has(pointNumber(next, size))) {
          seen.add(pointNumber(next, size))
          region.push(next)
        }
      }
    }
    const [owner, other] = borders
    if (owner && !other) count[owner].territory += region.length
  }
  return count
}

interface Counting {
  readonly rules: GameRule
  readonly komi: number
  /** Stones of each colour that were taken during the game. */
  readonly captured: BySide<number>
}

/** Both sides' points under the rules of the game. */
export function pointsOf(count: BySide<SideCount>, { rules, komi, captured }: Counting): BySide<number> {
  const { black, white } = count
  return countsTerritory(rules)
    ? {
        black: black.territory + white.dead + captured.white,
        white: white.territory + black.dead + captured.black + komi,
      }
    : { black: black.stones + black.territory, white: white.stones + white.territory + komi }
}
