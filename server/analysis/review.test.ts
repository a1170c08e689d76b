import { expect, test } from 'vitest'
import type { Line } from '#core/engine/analysis.ts'
import { readAndReplaySgf } from '#core/go/game-replay.ts'
import { withKeyPoints } from './key-points.ts'
import { type Look, reviewGame } from './review.ts'

/** White has three stones in the middle; black's last move, in the corner, costs 22 points. */
const game = readAndReplaySgf('(;GM[1]FF[4]SZ[9]KM[7.5]RU[Chinese];B[cc];W[ee];B[gc];W[ef];B[cg];W[eg];B[aa])')
const mistake = game.record.moves.length

/** What the engine sees: three moves instead of the mistake, of which one seems to be far ahead. */
const lookWith =
  (leadInstead: number): Look =>
  async (moveNumber, visits, instead) => {
    const isBest = instead?.point?.column === 6 && instead.point.row === 4
    const scoreLeadBlack = isBest || moveNumber < mistake ? 12 : instead ? leadInstead : -10
    const moves = [12, -2, -3].map((lead, row): Line => {
      const point = { column: 6, row: 4 + row }
      return { points: [point], visits: visits / 4, winrateBlack: 0.5, scoreLeadBlack: lead }
    })
    return { visits, winrateBlack: 0.5, scoreLeadBlack, moves }
  }

const reviewWith = (leadInstead: number) => reviewGame(game, lookWith(leadInstead), async () => {})

test.each([
  ['ONLY_MOVE', -5],
  ['WRONG_AREA', 11],
])('a move is called %s where the next ones turn out to lead by %i', async (mistakeType, leadInstead) => {
  const { keyMoves } = await reviewWith(leadInstead)
  expect(keyMoves).toMatchObject([{ moveNumber: mistake, mistakeType }])
})

test('stones of the opponent that got away are spoken of only when the player asks for a hint', async () => {
  const { keyMoves } = await reviewWith(-5)
  // White's stones are dead only after the better move.
  const findOwners = async ({ moves }: { moves: typeof game.record.moves }) =>
    Array<number>(81).fill(moves[mistake - 1]?.point?.column === 6 ? 1 : -1)
  const told = await withKeyPoints(game, keyMoves, findOwners)
  const spared = { code: 'MISSED_KILL', count: 3 }
  expect(told).toMatchObject([
    {
      keyPoints: [
        { ...spared, exposure: 'HINT' },
        { ...spared, exposure: 'REVEAL' },
      ],
    },
  ])
})
