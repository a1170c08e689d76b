import { expect, test } from 'vitest'
import { stones } from '../go/fixtures/board-picture.ts'
import { positionsOf } from '../go/game-position.ts'
import { fatesOf, groupAmong } from './fates.ts'

const point = (column: number, row: number) => ({ column, row })
const [before] = positionsOf({
  size: 9,
  rules: 'chinese',
  komi: 7.5,
  firstStones: stones('XXX.OO', 'XX..O'),
  firstPlayer: 'black',
  moves: [],
})
const played = [point(8, 8), point(3, 0)]
const better = [point(3, 0), point(3, 1)]

test('stones have died by a mistake if their side would have kept them, whatever the opponent had answered', async () => {
  const owners = (first: number, later: number) => async (position: { moves: readonly { point?: object }[] }) => {
    const isMistake = position.moves[0]!.point === played[0]
    const value = position.moves.length > 1 ? later : first
    return Array(81).fill(isMistake ? -value : value)
  }
  const lost = async (first: number, later: number) => (await fatesOf(before!, played, better, owners(first, later)))!
  expect((await lost(0.9, 0.9)).lost).toHaveLength(5)
  expect((await lost(0.9, 0.9)).spared).toHaveLength(3)
  expect((await lost(0.9, 0.2)).lost).toEqual([])
  expect(await fatesOf(before!, played, better, async () => undefined)).toBeUndefined()
})

test('a group hangs together, and two stones are none', () => {
  const scattered = [point(0, 0), point(5, 5), point(6, 6), point(8, 0), point(6, 7)]
  expect(groupAmong(scattered)).toEqual([point(5, 5), point(6, 6), point(6, 7)])
  expect(groupAmong(scattered.slice(0, 3))).toEqual([])
})
