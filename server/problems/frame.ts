import { type BoardPoint, type Move, opponentOf, pointNumber, type StoneColor, samePoint } from '#core/go/stone.ts'
import type { ProblemBody } from './body.ts'
import { focusOf, namesIn, stonesOf } from './document.ts'

const attackerOf = ({ target, black }: ProblemBody): StoneColor =>
  namesIn(black).includes(target.slice(0, 2)) ? 'white' : 'black'

/**
 * The position with the rest of the board divided between two living groups, so that for an engine, which wants to win
 * games, everything hangs on the fight. Stones that run over the open board need that board as it is.
 */
export function framed(problem: ProblemBody, played: readonly BoardPoint[] = []): Move[] {
  const { size, region } = problem
  const stones = stonesOf(problem)
  if (!region) return stones
  const { top, left, bottom, right } = focusOf(problem)
  const lines = [...Array(size).keys()]
  // From the side that lies farther from the fight.
  const rows = top > size - 1 - bottom ? lines : lines.toReversed()
  const outside = rows.flatMap((row) =>
    lines
      .filter((column) => row < top - 1 || row > bottom + 1 || column < left - 1 || column > right + 1)
      .map((column) => ({ row, column })),
  )
  // Who is attacked gets more there, so that the game is even when the fight is half lost.
  const attacker = attackerOf(problem)
  const share = (outside.length + (size * size - outside.length) / 2) / 2
  const filling = outside.map((point, index): Move => {
    return { ...point, color: index < share ? opponentOf(attacker) : attacker }
  })
  const owners = new Map(filling.map((stone) => [pointNumber(stone, size), stone.color]))
  const isEye = ({ row, column, color }: Move) =>
    (row + column) % 2 === 0 &&
    [-1, 0, 1].every((down) =>
      [-1, 0, 1].every((across) => {
        const next = { row: row + down, column: column + across }
        const isOnBoard = lines.includes(next.row) && lines.includes(next.column)
        return !isOnBoard || owners.get(pointNumber(next, size)) === color
      }),
    )
  const isPlayed = (stone: Move) => played.some((point) => samePoint(point, stone))
  return [...stones, ...filling.filter((stone) => !isEye(stone) && !isPlayed(stone))]
}
