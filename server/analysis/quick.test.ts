import { expect, test } from 'vitest'
import { readAndReplaySgf } from '#core/go/game-replay.ts'
import { reviewQuickly } from './quick.ts'

const name = (column: number, row: number) => String.fromCharCode(97 + column, 97 + row)

/** Black fills the top of the board, white the bottom. */
const gameOf = (count: number) =>
  readAndReplaySgf(
    `(;SZ[19]KM[7.5]${Array.from({ length: count }, (_, n) => {
      const place = Math.floor(n / 2)
      const row = 2 * Math.floor(place / 19)
      return n % 2 ? `;W[${name(place % 19, 18 - row)}]` : `;B[${name(place % 19, row)}]`
    }).join('')})`,
  )

test.each([
  [150, [37, 138]],
  [150, []],
  [20, [7]],
])('of a game of %i moves the mistakes %j are found with at most 64 looks', async (count, mistakes) => {
  const looks: number[] = []
  // Black's mistakes make a win a loss, white's the other way round.
  const winrateAt = (position: number) =>
    mistakes.reduce((rate, number) => (position >= number ? rate + (number % 2 ? -0.3 : 0.3) : rate), 0.6)
  const look = async (position: number) => {
    looks.push(position)
    return { visits: 80, winrateBlack: winrateAt(position), scoreLeadBlack: 0, moves: [] }
  }
  const { keyMoves, winrateCurve, intervalSwings } = await reviewQuickly(gameOf(count), look, async () => {})
  expect(keyMoves.map(({ moveNumber }) => moveNumber)).toEqual(mistakes)
  expect([looks.length <= 64, new Set(looks).size, winrateCurve.at(-1)!.moveNumber]).toEqual([
    true,
    looks.length,
    count,
  ])
  expect(intervalSwings).toEqual([])
})
