import { expect, test } from 'vitest'
import { ask, newPlayer } from '../testing/server.ts'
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
  expect(await recordsOf(home, ann!.id, { most: 9 })).toMatchObject([{ id: 'game-1', move_count: 41 }])
})

test('the list goes on from any game, also where several ended at the same time', async () => {
  const { home } = server
  const ann = await newPlayer(home, { name: 'Ann' })
  const bob = await newPlayer(home, { name: 'Bob' })
  const played = { old: 1, b: 2, a: 2, c: 2, new: 3 }
  for (const [id, day] of Object.entries(played)) {
    await keepRecord(home, { ...game, id, playedAt: new Date(day * 86_400_000) }, [ann.id, bob.id])
  }
  const list = 'query gameRecords($after: ID) { gameRecords(first: 2, after: $after) { id } }'
  const parts: string[] = []
  for (let after: string | undefined; parts.length < 4; after = parts.at(-1)?.split(' ').at(-1)) {
    const { data } = await ask(home, list, { after }, ann)
    parts.push(data.map(({ id }: { id: string }) => id).join(' '))
    if (data.length < 2) break
  }
  expect(parts).toEqual(['new a', 'b c', 'old'])
})

const one = 'query gameRecord($id: ID!) { gameRecord(id: $id) { id blackPlayer result playedAt } }'
const share = `mutation createGameShare($input: CreateGameShareInput!) {
  createGameShare(input: $input) { id kind token shortUrl expiresAt } }`
const shared = 'query sharedGame($token: String!) { sharedGame(token: $token) { blackPlayer boardSize sgf } }'

test('a record is shown to its own players only, and to others under an address that they are given', async () => {
  const { home, regions } = server
  const [ann, bob, eve] = await Promise.all(['Ann', 'Bob', 'Eve'].map((name) => newPlayer(home, { name })))
  const record = { ...game, id: 'game-2', blackPlayer: 'Ann', blackPlayerId: ann!.id, whitePlayerId: bob!.id }
  await keepRecord(home, record, [ann!.id, bob!.id])

  const list = 'query gameRecords { gameRecords { id } }'
  expect((await ask(home, list, {}, bob)).data).toEqual([{ id: 'game-2' }])
  expect((await ask(home, list, {}, eve)).data).toEqual([])
  expect((await ask(home, one, { id: 'game-2' }, bob)).data).toMatchObject({ blackPlayer: 'Ann', result: 'W+3.5' })
  expect((await ask(home, one, { id: 'game-2' }, eve)).code).toBe('GAME_RECORD_NOT_FOUND')

  const input = { recordId: 'game-2', kind: 'GAME_RECORD', scopes: ['SUMMARY'], idempotencyKey: 'poster-1' }
  expect((await ask(home, share, { input }, eve)).code).toBe('GAME_RECORD_NOT_FOUND')
  const { data: link } = await ask(home, share, { input }, ann)
  expect(link.shortUrl).toBe(`http://localhost:${home.port}/g/${link.token}`)
  expect((await ask(home, share, { input }, ann)).data).toEqual(link)

  // A stranger without an account, who came in by another region.
  const found = await ask(regions[1]!, shared, { token: link.token })
  expect(found.data).toEqual({ blackPlayer: 'Ann', boardSize: 9, sgf: '(;SZ[9])' })
  await home.database.query(`update game_shares set expires_at = now()`, [])
  expect((await ask(home, shared, { token: link.token })).code).toBe('GAME_SHARE_NOT_FOUND')
})
