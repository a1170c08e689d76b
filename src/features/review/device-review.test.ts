import { expect, test } from 'vitest'
import { candidate, testTable } from '#core/engine/test-table.ts'
import { reviewOnDevice, samplePositions } from './device-review.ts'
import { playThrough } from './reviewed-game.ts'

test.each([
  [0, 1, [0]],
  [100, 101, [0, 1]],
  [198, 199, [0, 1]],
  [250, 126, [0, 2]],
])('of %i moves %i positions are looked at', (moves, count, first) => {
  const positions = samplePositions(moves)
  expect([positions.length, positions.slice(0, 2), positions.at(-1)]).toEqual([count, first, moves])
})

const watching = { onProgress: () => {}, isWanted: () => true }
const gameWith = (setup: string) =>
  playThrough({ id: '', sgf: `(;SZ[9]KM[0.5]${setup};W[ee];B[gg];W[ce])`, names: { black: '', white: '' } })!

test.each(['HA[2]AB[cc][gc]PL[W]', 'HA[2]AB[gc][cg]PL[W]'])(
  'handicap stones of coaches and of training are set up: %s',
  async (setup) => {
    const { newTable, calls } = testTable()
    expect(await reviewOnDevice(newTable(), gameWith(setup), watching)).toMatchObject({ isComplete: true })
    expect(calls.slice(1, 3).every((call) => call.startsWith('black'))).toBe(true)
  },
)

test('other setups are refused', async () => {
  const review = reviewOnDevice(testTable().newTable(), gameWith('AB[aa][bb]PL[W]'), watching)
  await expect(review).rejects.toThrow('Arbitrary SGF setup stones')
})

test('a long game is looked at more closely only where it turned', async () => {
  const moves = Array.from({ length: 230 }, (_, index) => `;${index % 2 ? 'W' : 'B'}[]`).join('')
  const game = playThrough({ id: '', sgf: `(;SZ[9]${moves})`, names: { black: '', white: '' } })!
  const judge = (played: readonly unknown[]) => ({ winrateBlack: played.length > 100 ? 0.2 : 0.6 })
  const review = await reviewOnDevice(testTable({ judge }).newTable(), game, watching)
  expect(review).toMatchObject({ isComplete: false, swings: [], keyMoves: [{ moveNumber: 101, grade: 'blunder' }] })
})

test('the curve falls as far as a move is said to have cost', async () => {
  const judge = (played: readonly unknown[], visits: number) => ({
    winrateBlack: played.length > 2 ? 0.25 : visits === 100 ? 0.75 : 0.5,
  })
  const game = playThrough({ id: '', sgf: '(;SZ[9];B[ee];W[gg];B[aa];W[ce])', names: { black: '', white: '' } })!
  const { curve, keyMoves } = (await reviewOnDevice(testTable({ judge }).newTable(), game, watching))!
  expect(keyMoves).toMatchObject([{ moveNumber: 3, winrateLoss: 0.5 }])
  expect(curve.slice(2, 4)).toMatchObject([{ winrateBlack: 0.75 }, { winrateBlack: 0.25 }])
})

test('whoever has seen enough is told at once what was found', async () => {
  const judge = (played: readonly unknown[]) => ({
    ...(played.length > 2 ? { winrateBlack: 0.1, scoreLeadBlack: -20 } : { winrateBlack: 0.9, scoreLeadBlack: 20 }),
    moves: [candidate(0, 0)],
  })
  const game = playThrough({ id: '', sgf: '(;SZ[9];B[ee];W[gg];B[ba];W[ce])', names: { black: '', white: '' } })!
  const { newTable, calls } = testTable({ judge })
  let asked: number | undefined
  const onProgress = (share: number) => {
    if (share === 0.8) asked = calls.length
  }
  const isStopped = () => asked !== undefined
  const review = await reviewOnDevice(newTable(), game, { ...watching, onProgress, isStopped })
  expect(review!.keyMoves).toMatchObject([{ moveNumber: 3, grade: 'blunder' }])
  expect(calls).toHaveLength(asked!)
})

test.each([
  ['leaves', true, undefined],
  ['has seen enough', false, 'blunder'],
])('who %s spares the engine the rest of the glances around a mistake', async (_, leaves, grade) => {
  const game = playThrough({ id: '', sgf: '(;SZ[9];B[ee];W[gg];B[aa];W[ce])', names: { black: '', white: '' } })!
  let hasEnded = false
  const { newTable, calls } = testTable({
    judge: (played, visits) => {
      if (visits === 8) hasEnded = true
      if (hasEnded && leaves) void table.close()
      const isLost = played.some((point) => point?.column === 0 || point?.column === 5)
      const outlook = isLost ? { winrateBlack: 0.1, scoreLeadBlack: -20 } : { winrateBlack: 0.9, scoreLeadBlack: 20 }
      return { ...outlook, moves: [candidate(7, 7, outlook), candidate(5, 5, outlook)] }
    },
  })
  const table = newTable()
  const until = { isWanted: () => !hasEnded || !leaves, isStopped: () => hasEnded }
  const review = await reviewOnDevice(table, game, { ...watching, ...until })
  expect(review?.keyMoves[0]?.grade).toBe(grade)
  expect(calls.filter((call) => call.endsWith(' 8'))).toHaveLength(1)
})
