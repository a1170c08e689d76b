import { expect, test, vi } from 'vitest'
import { EngineClient } from '#core/engine/engine-client.ts'
import { ulid } from '#core/ids.ts'
import { findRecord, keepRecord } from '../records/records.ts'
import { ask, newPlayer, startTestServer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

type Player = Awaited<ReturnType<typeof newPlayer>>

const start = (player: Player, clientSessionId: string, changes = {}) =>
  ask(
    server.home,
    `mutation startCoachGame($input: StartCoachGameInput!) { startCoachGame(input: $input) {
      sessionKey execution engineProfileKey humanColor replayed
      sessionQuota { resourceCode mode limit used remaining resetsAt } hintQuota { mode used remaining } } }`,
    {
      input: {
        clientSessionId,
        coachSlug: 'atlas',
        strengthTier: 'ENTRY',
        boardSize: 9,
        handicap: 0,
        humanColor: 'RANDOM',
        rules: 'chinese',
        ...changes,
      },
    },
    player,
  )

const hint = (player: Player, clientSessionId: string, clientHintId: string) =>
  ask(
    server.home,
    `mutation useCoachGameHint($input: UseCoachGameHintInput!) {
      useCoachGameHint(input: $input) { granted reason hintQuota { used } } }`,
    { input: { clientSessionId, clientHintId, moveNumber: 4 } },
    player,
  )

const end = (player: Player, clientSessionId: string, input: object) =>
  ask(
    server.home,
    `mutation endCoachGame($input: EndCoachGameInput!) {
      endCoachGame(input: $input) { sessionKey gameRecordId replayed } }`,
    { input: { clientSessionId, moveCount: 12, hintUsed: 1, undoUsed: 0, ...input } },
    player,
  )

test('a repeated start is the same game, with the colour that was drawn', async () => {
  const player = await newPlayer(server.home)
  const id = ulid()
  const first = (await start(player, id)).data
  expect(first).toMatchObject({ execution: 'LOCAL', engineProfileKey: 'local.entry.v1', replayed: false })
  expect(first.sessionQuota).toMatchObject({ resourceCode: 'COACH_PLAY_SESSION', mode: 'LIMITED', used: 1 })
  for (let again = 0; again < 4; again++) {
    expect((await start(player, id)).data).toEqual({ ...first, replayed: true })
  }
})

test.each([
  [{ clientSessionId: 'short' }, 'INVALID_REQUEST'],
  [{ boardSize: 19 }, 'INVALID_REQUEST'],
  [{ coachSlug: 'nobody' }, 'COACH_NOT_FOUND'],
])('%j is refused', async (changes, code) => {
  expect((await start(await newPlayer(server.home), ulid(), changes)).code).toBe(code)
})

test('hints and games are counted by the day', async () => {
  const player = await newPlayer(server.home)
  const id = ulid()
  const { hintQuota } = (await start(player, id)).data
  const same = ulid()
  for (let again = 0; again < 3; again++) {
    expect((await hint(player, id, same)).data).toMatchObject({ granted: true, hintQuota: { used: 1 } })
  }
  for (let used = 1; used < hintQuota.remaining; used++) await hint(player, id, ulid())
  expect((await hint(player, id, ulid())).data).toMatchObject({ granted: false, reason: 'QUOTA_EXHAUSTED' })
  expect((await hint(player, id, same)).data.granted).toBe(true)
  expect((await hint(player, ulid(), same)).code).toBe('COACH_GAME_NOT_FOUND')

  let code: string | undefined
  for (let game = 0; game < 30; game++) ({ code } = await start(player, ulid()))
  expect(code).toBe('RESOURCE_QUOTA_EXHAUSTED')
})

const moves = ';B[ee];W[cc];B[gc];W[cg];B[gg];W[ce];B[ed];W[ef];B[fe];W[de]'

/** Black has three lines of the board and White six. */
const twoWalls = [...'abcdefghi'].map((row) => `;B[c${row}];W[d${row}]`).join('')

test('a finished game is kept once, with the result that it has without dead stones', async () => {
  const player = await newPlayer(server.home, { name: 'Mei' })
  const id = ulid()
  await start(player, id, { humanColor: 'WHITE' })
  const sgf = `(;GM[1]FF[4]CA[UTF-8]SZ[9]RU[chinese]KM[7.5]C[Teaching game]${twoWalls};B[];W[ae];B[];W[])`
  const kept = await end(player, id, { resultCode: 'LOSS', sgf })
  expect(kept.data).toEqual({ sessionKey: `coach:${id}`, gameRecordId: id, replayed: false })
  expect((await end(player, id, { resultCode: 'ABORTED' })).data).toMatchObject({ gameRecordId: id, replayed: true })
  expect((await hint(player, id, ulid())).data).toMatchObject({ granted: false, reason: 'GAME_ENDED' })
  expect(await findRecord(server.home, player.id, id)).toMatchObject({
    source: 'COACH',
    black_player: 'Atlas',
    white_player: 'Mei',
    result: 'W+34.5',
    outcome: 'WIN',
    move_count: 22,
  })
  const stats = await ask(server.home, 'query userStats { userStats { gamesPlayed wins } }', {}, player)
  expect(stats.data).toEqual({ gamesPlayed: 1, wins: 1 })
})

test('a game whose end is told of many times at once is counted once', async () => {
  const player = await newPlayer(server.home)
  const id = ulid()
  await start(player, id)
  const counting = vi.spyOn(EngineClient.prototype, 'ownership')
  const sgf = `(;SZ[9]RU[chinese]KM[7.5]${twoWalls};B[];W[])`
  const ends = await Promise.all(Array.from({ length: 10 }, () => end(player, id, { resultCode: 'LOSS', sgf })))
  expect(ends.map(({ data }) => data.gameRecordId)).toEqual(Array(10).fill(id))
  // One that comes very late may find the first count done and not yet kept.
  expect(counting.mock.calls.length).toBeLessThan(3)
  counting.mockRestore()
})

test('a game against the rules is refused, and one that was broken off leaves no record', async () => {
  const player = await newPlayer(server.home)
  const id = ulid()
  await start(player, id)
  const sgf = `(;GM[1]FF[4]SZ[9]RU[chinese]KM[7.5]${moves};B[ee];W[])`
  expect((await end(player, id, { resultCode: 'WIN', sgf })).code).toBe('INVALID_GAME')
  expect((await end(player, id, { resultCode: 'ABORTED' })).data.gameRecordId).toBeNull()
})

test('where the server names its testers, nobody else plays with a coach', async () => {
  const closed = await startTestServer({ internalTesters: ['mei@example.org'] })
  const player = await newPlayer(closed.home)
  const { data } = await ask(closed.home, 'query viewer { viewer { internalTester } }', {}, player)
  expect(data.internalTester).toBe(false)
  const areNamed = (region: typeof server.home) => ask(region, 'query testersAreNamed { testersAreNamed }')
  expect([(await areNamed(closed.home)).data, (await areNamed(server.home)).data]).toEqual([true, false])
  await closed.close()
  const here = await newPlayer(server.home)
  expect((await ask(server.home, 'query viewer { viewer { internalTester } }', {}, here)).data.internalTester).toBe(
    true,
  )
})

test('a game with a coach never takes the place of one against a person', async () => {
  const player = await newPlayer(server.home)
  const id = ulid()
  const lost = {
    id,
    source: 'ROOM',
    boardSize: 9,
    rules: 'chinese',
    komi: 7.5,
    result: 'W+R',
    sgf: '(;SZ[9])',
  } as const
  await keepRecord(server.home, { ...lost, blackPlayerId: player.id, moveCount: 40, playedAt: new Date() }, [player.id])
  await start(player, id)
  await end(player, id, { resultCode: 'WIN', sgf: '(;GM[1]SZ[9]RU[chinese]KM[7.5]RE[B+R];B[ee])' })
  expect(await findRecord(server.home, player.id, id)).toMatchObject({ source: 'ROOM', outcome: 'LOSS' })
})
