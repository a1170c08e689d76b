import { expect, it } from 'vitest'
import { BoardPosition } from '../../go/board-position.ts'
import type { GameRule } from '../../go/rules.ts'
import type { Move } from '../../go/stone.ts'
import { checkOwnershipAnswer, countScore, findDeadStones } from './score.ts'

const values = (length: number, change: Readonly<Record<number, number>> = {}) =>
  Array.from({ length }, (_, index) => change[index] ?? 0)

it.each<[string, object, string | undefined]>([
  [
    'within the limits',
    { values: values(81, { 0: 1.05, 1: -1.05 }), winrateBlack: 1, scoreLeadBlack: -300 },
    undefined,
  ],
  ['without an outlook', {}, undefined],
  ['with a point too many', { values: values(81, { 5: 1.06 }) }, 'Invalid ownership result'],
  ['with a point that is no number', { values: values(81, { 5: Number.NaN }) }, 'Invalid ownership result'],
  ['with a point missing', { values: values(80) }, 'Invalid ownership result'],
  ['for another board', { size: 13 }, 'Invalid ownership result'],
  ['with an impossible chance', { winrateBlack: 1.01 }, 'Invalid winrate result'],
  ['with no number for a chance', { winrateBlack: Number.NaN }, 'Invalid winrate result'],
  ['with an endless lead', { scoreLeadBlack: Number.POSITIVE_INFINITY }, 'Invalid score result'],
])('judges an answer %s', (_, change, message) => {
  const check = () => checkOwnershipAnswer(9, { size: 9, values: values(81), ...change })
  if (message) expect(check).toThrow(message)
  else check()
})

/** Two black stones that belong to white, a black one that does not, and a white one on the edge between. */
const stones: Move[] = [
  { column: 0, row: 0, color: 'black' },
  { column: 1, row: 0, color: 'black' },
  { column: 8, row: 8, color: 'black' },
  { column: 4, row: 4, color: 'white' },
]
const position = new BoardPosition(9, { stones })
const ownership = values(81, { 0: 0.3, 1: -0.31, 2: 0.19, 3: 0.2, 4: -0.2, 5: -0.19, 80: 0.9, 40: 0 })

it('takes whole groups for dead, by their average', () => {
  expect(findDeadStones(position, ownership)).toEqual(stones.slice(0, 2))
})

it.each<[GameRule, number, number]>([
  // Area: its living stone, the points 0 (where a dead one stands) and 3; white's stone, and the points 1 and 4.
  ['chinese', 3, 3 + 6.5],
  // Territory: the same points without stones; prisoners and the two dead ones count for the other side.
  ['japanese', 2 + 5, 2 + 7 + 2 + 6.5],
])('counts by %s rules', (rules, blackScore, whiteScore) => {
  const deadStones = findDeadStones(position, ownership)
  expect(countScore({ position, ownership, deadStones, rules, komi: 6.5, captured: { black: 7, white: 5 } })).toEqual({
    blackScore,
    whiteScore,
  })
})
