import { expect, test } from 'vitest'
import { closeAccount } from '../../leaving/deletion.ts'
import { requestTransfer } from '../../leaving/move.ts'
import { getPlayer } from '../../players/players.ts'
import { renewTokens, sessionsOf } from '../../players/sessions.ts'
import { valueOfRank } from '../../ranks/points.ts'
import type { Region } from '../../region.ts'
import { newSeatedPlayer, type SeatedPlayer } from '../../testing/players.ts'
import { ask } from '../../testing/server.ts'
import { testServer } from '../../testing/test-server.ts'
import { roomsOf } from '../all.ts'
import { heartbeatMs, markAway } from '../game/seats.ts'
import { findOpponentsAnywhere, pairAcross } from './matches.ts'

const now = 1_800_000_000_000
const regions = { s: { id: 'sg-main' } as Region, u: { id: 'us-west' } as Region }
const ticket = (id: string, rank: string, waited: number, houseIn = 60) => ({
  region: regions[id[0] as 's' | 'u'],
  id,
  player_id: id,
  status: 'QUEUED' as const,
  board_size: 19,
  rules: 'chinese',
  go_rank: rank,
  rating: valueOfRank(rank),
  queued_at: new Date(now - waited * 1000),
  expires_at: new Date(now + 60_000),
  house_at: new Date(now + houseIn * 1000),
  room_id: null,
  networks: null,
})

test.each([
  ['nobody from elsewhere at first', [ticket('s1', '10k', 9), ticket('u1', '10k', 9)], ''],
  ['somebody from elsewhere after ten seconds', [ticket('s1', '10k', 0), ticket('u1', '10k', 10)], 'u1-s1'],
  [
    'somebody at home rather than elsewhere',
    [ticket('s1', '10k', 20), ticket('u1', '10k', 15), ticket('s2', '9k', 9)],
    '',
  ],
  [
    'somebody from elsewhere for the third at home',
    [ticket('s1', '10k', 20), ticket('s2', '10k', 1), ticket('s3', '10k', 1), ticket('u1', '10k', 12)],
    'u1-s3',
  ],
  ['nobody of another strength', [ticket('s1', '10k', 60), ticket('u1', '5k', 60)], ''],
  ['a person rather than one of the house', [ticket('s1', '10k', 21, 0), ticket('u1', '8k', 0)], 's1-u1'],
])('finds %s', (_, tickets, pairs) => {
  const found = pairAcross(tickets, now)
  expect(found.map(([a, b]) => `${a.id}-${b.id}`).join(' ')).toBe(pairs)
})

const server = testServer({ gameTime: '600', housePlayers: false })

const way = 'crossRegionGame { hostRegion { id apiOrigin } roomId roomAccessToken }'
const current = `query myMatchTicket { myMatchTicket { status roomId ${way} } }`
const search = (player: SeatedPlayer) =>
  player.send('enqueueMatch', { kind: 'RANKED', boardSize: 19, rules: 'chinese' }, '{ ticketId status }')
const haveWaited = ({ database }: Region, seconds: number) =>
  database.query(`update match_tickets set queued_at = now() - make_interval(secs => $1) where status = 'QUEUED'`, [
    seconds,
  ])

/** Two of one strength, each alone in their region; the first has waited longer and hosts. */
async function meet(rank: string) {
  const [home, away] = server.regions as readonly [Region, Region]
  const ann = await newSeatedPlayer(home, { name: 'Ann', rank })
  const bob = await newSeatedPlayer(away, { name: 'Bob', rank })
  await search(ann)
  await haveWaited(home, 11)
  await search(bob)
  const tickets = [(await ann.ask(current)).data, (await bob.ask(current)).data]
  const { roomId } = tickets[0]
  expect(tickets.map(({ status }) => status)).toEqual(['MATCHED', 'MATCHED'])
  expect(tickets[1].roomId).toBe(roomId)
  return { home, away, ann, bob, roomId, tickets }
}

async function playOn(roomId: string, players: readonly SeatedPlayer[]) {
  for (const player of players) await player.send('reportGameReady', { roomId, startRevision: 1 })
  await expect.poll(async () => (await players[0]!.session(roomId)).status).toBe('PLAYING')
  const { seats } = await players[0]!.session(roomId)
  const [black, white] = seats.map(({ userId }: { userId: string }) => players.find(({ id }) => id === userId)!)
  for (const [index, vertex] of 'C3 Q16 D4 R17 E5 Q17 F6 R16 G7 Q15 H8 P16'.split(' ').entries()) {
    expect((await [black, white][index % 2]!.play(roomId, vertex)).code).toBeUndefined()
  }
}

test('two who are alone in their regions play; the result moves both ratings at home, once', async () => {
  const { home, away, ann, bob, roomId, tickets } = await meet('10k')
  const [atHome, abroad] = tickets.map(({ crossRegionGame }) => crossRegionGame)
  expect(atHome).toBeNull()
  expect(abroad).toMatchObject({ hostRegion: { id: home.id }, roomId })
  expect((await bob.ask('query activeCrossRegionGame { activeCrossRegionGame { roomId } }')).data).toEqual({ roomId })
  expect((await bob.ask('query activeGameSession { activeGameSession { roomId } }')).data).toEqual({ roomId })
  expect((await search(bob)).code).toBe('ACTIVE_GAME_EXISTS')
  const quick = { boardSize: 9, playerColor: 'BLACK', opponentRank: '9k', rules: 'chinese' }
  expect((await bob.send('startQuickGame', quick)).code).toBe('ACTIVE_GAME_EXISTS')

  // The pass opens this room where it stands, and nothing else.
  const pass = { token: abroad.roomAccessToken, device: bob.device }
  const look = 'query gameSession($roomId: ID!) { gameSession(roomId: $roomId) { seats { displayName homeRegionId } } }'
  const { seats } = (await ask(home, look, { roomId }, pass)).data
  expect(seats).toEqual(
    expect.arrayContaining([
      { displayName: 'Ann', homeRegionId: home.id },
      { displayName: 'Bob', homeRegionId: away.id },
    ]),
  )
  expect((await ask(home, look, { roomId: 'another' }, pass)).code).toBe('ROOM_FORBIDDEN')
  expect((await ask(home, 'query viewer { viewer { id } }', {}, pass)).code).toBe('ROOM_FORBIDDEN')
  expect((await ask(away, look, { roomId }, pass)).code).toBe('UNAUTHENTICATED')

  await playOn(roomId, [ann, bob])
  await bob.send('sendGameChatMessage', { roomId, presetCode: 'HELLO', idempotencyKey: 'hello' }, '{ sequence }')
  const chat = 'query gameChat($roomId: ID!) { gameChat(roomId: $roomId, afterSequence: 0) { presetCode } }'
  expect((await ann.ask(chat, { roomId })).data).toEqual([{ presetCode: 'HELLO' }])
  const { gameVersion } = await ann.session(roomId)
  await ann.send('resignGame', { roomId, expectedGameVersion: gameVersion, clientCommandId: 'enough' })
  await ann.send('submitOpponentFeedback', { roomId, kind: 'PRAISE', idempotencyKey: 'thanks' }, '{ kind }')
  expect(
    await away.database.query('select giver_id, kind from opponent_feedback where player_id = $1', [bob.id]),
  ).toEqual([{ giver_id: ann.id, kind: 'PRAISE' }])
  const { ratingSettlements } = await bob.session(roomId)
  expect(ratingSettlements).toHaveLength(2)
  for (const [region, player, outcome, other] of [
    [home, ann, 'LOSS', bob],
    [away, bob, 'WIN', ann],
  ] as const) {
    const records = await region.database.query('select player_id, outcome from game_records where id = $1', [roomId])
    expect(records).toEqual([{ player_id: player.id, outcome }])
    const changes = await region.database.query(
      `select player_id, game->>'opponentUserId' as other from rating_changes where game->>'recordId' = $1`,
      [roomId],
    )
    expect(changes).toEqual([{ player_id: player.id, other: other.id }])
  }
  expect((await bob.ask('query activeCrossRegionGame { activeCrossRegionGame { roomId } }')).data).toBeNull()
  expect((await search(bob)).data.status).toBe('QUEUED')
  await away.database.query(`update match_tickets set status = 'CANCELLED' where status = 'QUEUED'`)

  // The region knows Bob's name already when his account moves there.
  await requestTransfer(away, await getPlayer(away, bob.id), home.id)
  await expect.poll(async () => (await getPlayer(home, bob.id)).state).toBe('ACTIVE')
  const moved = await home.database.query('select outcome from game_records where player_id = $1', [bob.id])
  expect(moved).toEqual([{ outcome: 'WIN' }])
})

test('who was away when it ended finds the game and its result at home', async () => {
  const { home, away, ann, bob, roomId } = await meet('3k')
  await playOn(roomId, [ann, bob])
  await roomsOf(home).change(roomId, (room, at) => markAway(room, bob.id, at + heartbeatMs))
  const { gameVersion } = await ann.session(roomId)
  await ann.send('resignGame', { roomId, expectedGameVersion: gameVersion, clientCommandId: 'enough' })
  const news = await bob.ask(
    'query notifications { notifications(first: 5) { nodes { type title action { entityId } } } }',
  )
  expect(news.data.nodes).toEqual([
    { type: 'GAME_OVER', title: expect.stringContaining('Ann'), action: { entityId: roomId } },
  ])
  const rating = await bob.ask('query myRating { myRating { ratedGames ratedWins } }')
  expect(rating.data).toEqual({ ratedGames: 1, ratedWins: 1 })
  expect((await away.database.query('select 1 from game_records where id = $1', [roomId])).length).toBe(1)

  // Who leaves for good leaves no name there either.
  const named = () =>
    home.database.query(`select game->>'opponentDisplayName' as name from rating_changes where player_id = $1`, [
      ann.id,
    ])
  expect(await named()).toEqual([{ name: 'Bob' }])
  await closeAccount(away, bob.id)
  expect(await named()).toEqual([{ name: null }])
  const { seats } = await ann.session(roomId)
  expect(seats.map(({ displayName }: { displayName: string }) => displayName).sort()).toEqual(['Ann', null])
})

test('who has lost the answer to a new password stays signed in while they play abroad', async () => {
  const { home, away, bob, roomId } = await meet('2k')
  const [session] = await sessionsOf(away, bob.id)
  await renewTokens(away, session!.id)
  const token = (await bob.ask(current)).data.crossRegionGame.roomAccessToken
  const look = 'query gameSession($roomId: ID!) { gameSession(roomId: $roomId) { status } }'
  expect((await ask(home, look, { roomId }, { token })).code).toBeUndefined()
  expect((await bob.ask('query viewer { viewer { id } }')).code).toBeUndefined()
})

test('a match to which one never comes leaves the other searching, at home', async () => {
  const { home, away, bob, roomId } = await meet('2d')
  await bob.send('reportGameReady', { roomId, startRevision: 1 })
  await roomsOf(home).changeFirst(roomId, (room, at) => ({
    ...room,
    sequence: room.sequence + 1,
    start: { ...room.start, readyUntil: at },
  }))
  await expect.poll(async () => (await bob.ask(current)).data.status).toBe('QUEUED')
  await away.database.query(`update match_tickets set status = 'CANCELLED' where status = 'QUEUED'`)
})

test('when both regions search at the same moment, everybody sits at one board', async () => {
  const ranks = ['20k', '15k', '12k', '7k', '1d', '5d']
  const players: SeatedPlayer[] = []
  for (const region of server.regions) {
    for (const rank of ranks) players.push(await newSeatedPlayer(region, { rank }))
  }
  await Promise.all(players.map(search))
  await Promise.all(server.regions.map((region) => haveWaited(region, 12)))
  await Promise.all([...server.regions, ...server.regions].map(findOpponentsAnywhere))
  const rooms = await Promise.all(players.map(async (player) => (await player.ask(current)).data.roomId))
  expect(rooms).toEqual(Array(players.length).fill(expect.any(String)))
  expect(new Set(rooms).size).toBe(ranks.length)
  const sat = await Promise.all(players.map(async (player, index) => (await player.session(rooms[index])).seats))
  expect(
    sat.map((seats, index) => seats.filter(({ userId }: { userId: string }) => userId === players[index]!.id).length),
  ).toEqual(Array(players.length).fill(1))
})
