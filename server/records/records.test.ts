import { expect, test } from 'vitest'
import { newPlayer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { findRecord, keepRecord, type NewRecord, recordsOf } from './records.ts'

const server = testServer()

const game: NewRecord = {
  id: 'game-1',
  source: 'ROOM',
  boardSize: 9,
  rules: 'chinese',
  komi: 7.5,
  result: 'W+3.5',
  moveCount: 40,
  sgf: '(;SZ[9])',
  playedAt: new Date(1_800_000_000_000),
}

test('each player keeps a copy, with the game as it went for them', async () => {
  const { home } = server
  const [ann, bob, eve] = await Promise.all(['Ann', 'Bob', 'Eve'].map((name) => newPlayer(home, { name })))
  const record = { ...game, blackPlayerId: ann!.id, whitePlayerId: bob!.id }
  const everybody = [ann!.id, bob!.id, eve!.id]
  await keepRecord(home, record, everybody)
  await keepRecord(home, { ...record, moveCount: 41 }, everybody)

  const kept = await Promise.all(everybody.map((id) => findRecord(home, id, 'game-1')))
  expect(kept.map((row) => row?.outcome)).toEqual(['LOSS', 'WIN', null])
  expect(await recordsOf(home, ann!.id)).toMatchObject([{ id: 'game-1', move_count: 41 }])
})
