import { expect, test } from 'vitest'
import { openSession } from '../players/sessions.ts'
import { valueOfRank } from '../ranks/points.ts'
import { newSeatedPlayer, type SeatedPlayer } from '../testing/players.ts'
import { ask, startTestServer } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { roomsOf } from './all.ts'
import { startGame } from './game/seats.ts'
import { pairUp, type Ticket, waitingTickets } from './matchmaker.ts'
import { searchSeconds } from './search-on.ts'

const now = 1_800_000_000_000
const ticket = (id: string, rank: string, waited: number, size = 19, rules = 'chinese'): Ticket => ({
  id,
  player_id: id,
  status: 'QUEUED',
  board_size: size,
  rules,
  go_rank: rank,
  rating: valueOfRank(rank),
  queued_at: new Date(now - waited * 1000),
  expires_at: new Date(now + 60_000),
  house_at: new Date(now + 60_000),
  room_id: null,
  networks: null,
})

const metBefore = (...waited: readonly [number, number]): Ticket[] => [
  { ...ticket('a', '10k', waited[0]), met: ['b', 'x', 'y'] },
  { ...ticket('b', '10k', waited[1]), met: ['a', 'x', 'y'] },
]

const missedTwice = (waited: number): Ticket[] => [
  { ...ticket('a', '10k', 99), missed: ['b', 'b'], house_at: new Date(now) },
  ticket('b', '10k', waited),
]

const unlucky = (searched: number): Ticket[] => [
  { ...ticket('a', '10k', 99), is_unlucky: true, expires_at: new Date(now + (searchSeconds - searched) * 1000) },
  ticket('b', '10k', 0),
]

test.each<[string, Ticket[], string]>([
  ['the nearest in strength', [ticket('a', '10k', 9), ticket('b', '9k', 9), ticket('c', '10k', 9)], 'a-c'],
  ['the longest waiting first', [ticket('a', '10k', 1), ticket('b', '10k', 9), ticket('c', '10k', 1)], 'b-a'],
  ['nobody of another rank at once', [ticket('a', '10k', 0), ticket('b', '9k', 9)], ''],
  ['somebody of the next rank after a while', [ticket('a', '10k', 4), ticket('b', '9k', 9)], 'b-a'],
  ['nobody more than two ranks away, however long', [ticket('a', '10k', 99), ticket('b', '7k', 99)], ''],
  [
    'a person rather than one of the house',
    [{ ...ticket('a', '10k', 3), house_at: new Date(now) }, ticket('b', '8k', 0)],
    'a-b',
  ],
  ['nobody on another board', [ticket('a', '10k', 9), ticket('b', '10k', 9, 9)], ''],
  ['somebody who counts otherwise', [ticket('a', '10k', 9), ticket('b', '10k', 9, 19, 'japanese')], 'a-b'],
  [
    'of two as strong who plays the same, also under another name',
    [ticket('a', '10k', 9), ticket('b', '10k', 8, 19, 'japanese'), ticket('c', '10k', 3, 19, 'aga')],
    'a-c',
  ],
  [
    'the same rank rather than the same rules',
    [ticket('a', '10k', 9), ticket('b', '9k', 9), ticket('c', '10k', 9, 19, 'japanese')],
    'a-c',
  ],
  ['nobody whom they have just met, at once', metBefore(3, 3), ''],
  ['the last opponent again after a while', metBefore(4, 4), 'a-b'],
  ['rather somebody new, who need not wait for it', [...metBefore(5, 4), ticket('c', '8k', 0)], 'a-c'],
  ['one of the house rather than who never comes', missedTwice(39), ''],
  ['who never came where nobody else sits down', missedTwice(40), 'a-b'],
  ['one of the house for who has twice waited in vain', unlucky(39), ''],
  ['anybody for them where none of the house is free', unlucky(40), 'a-b'],
])('finds %s', (_name, tickets, pairs) => {
  const found = pairUp(tickets, now)
  expect(found.map(([a, b]) => `${a.id}-${b.id}`).join(' ')).toBe(pairs)
})

const server = testServer({ gameTime: '600', housePlayers: false })

const ticketFields = 'ticketId status roomId goRank rankIndex searchRadius boardSize kind'
const enqueue = (player: SeatedPlayer, boardSize = 19, rules = 'chinese') =>
  player.send('enqueueMatch', { kind: 'RANKED', boardSize, rules }, `{ ${ticketFields} }`)
const current = `query myMatchTicket { myMatchTicket { ${ticketFields} } }`

test('two who look for a game meet; each is told, and what happens moves both ratings', async () => {
  const { home } = server
  const [ann, bob] = [await newSeatedPlayer(home, { rank: '10k' }), await newSeatedPlayer(home, { rank: '10k' })]
  const first = await enqueue(ann)
  expect(first.data).toMatchObject({ status: 'QUEUED', goRank: '10k', rankIndex: 20, kind: 'RANKED' })
  const { data } = await enqueue(bob, 19, 'japanese')
  expect(data).toMatchObject({ status: 'MATCHED', roomId: expect.any(String) })
  const { roomId } = data
  expect((await ann.ask(current)).data).toMatchObject({ ticketId: first.data.ticketId, status: 'MATCHED', roomId })
  // An app that got no answer asks again, and another one for something else.
  expect((await enqueue(ann)).data).toMatchObject({ ticketId: first.data.ticketId, roomId })
  expect((await enqueue(ann, 9)).code).toBe('ACTIVE_GAME_EXISTS')

  for (const player of [ann, bob]) await player.send('reportGameReady', { roomId, startRevision: 1 })
  const { seats, start } = await ann.session(roomId)
  expect(start).toMatchObject({ phase: 'COUNTDOWN', myReadyState: 'AUTO_READY' })
  await expect.poll(async () => (await ann.session(roomId)).status).toBe('PLAYING')
  const annIsBlack = seats[0].userId === ann.id
  const [black, white] = annIsBlack ? [ann, bob] : [bob, ann]
  expect((await roomsOf(home).get(roomId)).rules).toBe(annIsBlack ? 'chinese' : 'japanese')
  for (const [index, vertex] of 'C3 Q16 D4 R17 E5 Q17 F6 R16 G7 Q15 H8 P16'.split(' ').entries()) {
    await [black, white][index % 2]!.play(roomId, vertex)
  }
  const { gameVersion } = await bob.session(roomId)
  await bob.send('resignGame', { roomId, expectedGameVersion: gameVersion, clientCommandId: 'enough' })
  const { ratingSettlements } = await ann.session(roomId)
  const deltaOf = (id: string) => ratingSettlements.find(({ userId }: { userId: string }) => userId === id).delta
  expect(deltaOf(ann.id)).toBeGreaterThanOrEqual(9)
  expect(deltaOf(ann.id)).toBeLessThanOrEqual(11)
  expect(deltaOf(bob.id)).toBeLessThanOrEqual(-9)

  const { data: rating } = await ann.ask(
    'query myRating { myRating { goRank rankPoints ratedGames ratedWins nextRank trend { kind } standing { gamesNeeded } } }',
  )
  expect(rating).toMatchObject({
    goRank: '10k',
    nextRank: '9k',
    ratedGames: 1,
    ratedWins: 1,
    standing: { gamesNeeded: 4 },
  })
  expect(rating.rankPoints).toBeCloseTo(50 + deltaOf(ann.id))
  const { data: history } = await bob.ask(
    'query myRatingHistory { myRatingHistory(first: 5) { edges { node { kind delta game { outcome opponentKind recordId } } } } }',
  )
  expect(history.edges[0].node).toMatchObject({
    delta: deltaOf(bob.id),
    game: { outcome: 'LOSS', opponentKind: 'PLAYER', recordId: roomId },
  })
})

test("who stays alone meets one of the server's players within seconds, and can give up before", async () => {
  const server = await startTestServer({ gameTime: '600' })
  const ann = await newSeatedPlayer(server.home, { rank: '12k' })
  const { data: given } = await enqueue(ann, 9)
  const cancel = 'mutation cancelMatch($ticketId: ID!) { cancelMatch(ticketId: $ticketId) { ok } }'
  expect((await ann.ask(cancel, { ticketId: given.ticketId })).data).toEqual({ ok: true })
  expect((await ann.ask(current)).data).toMatchObject({ status: 'CANCELLED' })
  await enqueue(ann, 9)
  await server.home.database.query('update match_tickets set house_at = now()')
  await expect.poll(async () => (await ann.ask(current)).data.status).toBe('MATCHED')
  const { roomId } = (await ann.ask(current)).data
  const { seats } = await ann.session(roomId)
  expect(seats.map(({ goRank }: { goRank: string }) => goRank)).toEqual(['12k', '12k'])
  await server.close()
})

test('who was matched with somebody who never comes goes on searching, in the old place', async () => {
  const [ann, bob] = [
    await newSeatedPlayer(server.home, { rank: '3d' }),
    await newSeatedPlayer(server.home, { rank: '3d' }),
  ]
  const { data: first } = await enqueue(ann)
  const { roomId } = (await enqueue(bob)).data
  await ann.send('reportGameReady', { roomId, startRevision: 1 })
  await roomsOf(server.home).changeFirst(roomId, (room, now) => ({
    ...room,
    sequence: room.sequence + 1,
    start: { ...room.start, readyUntil: now },
  }))
  await expect.poll(async () => (await ann.session(roomId)).status).toBe('ABORTED')
  expect((await ann.ask(current)).data).toMatchObject({ ticketId: first.ticketId, status: 'QUEUED' })
  expect((await bob.ask(current)).data).toMatchObject({ status: 'MATCHED' })
  await ann.ask('mutation cancelMatch($ticketId: ID!) { cancelMatch(ticketId: $ticketId) { ok } }', {
    ticketId: first.ticketId,
  })
})

test('who has left a game at once is brought to somebody new rather than back, on small boards too', async () => {
  const [ann, bob, eve] = await Promise.all(['9k', '9k', '10k'].map((rank) => newSeatedPlayer(server.home, { rank })))
  await enqueue(ann!, 9)
  const leave = async (player: SeatedPlayer, roomId: string) => {
    await roomsOf(server.home).change(roomId, startGame)
    await player.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'not-again' })
    await enqueue(bob!, 9)
    return (await server.home.database.query(`${waitingTickets} and player_id = $1`, [bob!.id]))[0]
  }
  const waiting = await leave(ann!, (await enqueue(bob!, 9)).data.roomId)
  expect(waiting).toMatchObject({ met: [ann!.id], missed: [ann!.id], is_unlucky: false })
  expect((await enqueue(ann!, 9)).data.status).toBe('QUEUED')
  const { data: next } = await enqueue(eve!, 9)
  expect(next.status).toBe('MATCHED')
  expect(await leave(eve!, next.roomId)).toMatchObject({ missed: [eve!.id, ann!.id], is_unlucky: true })
})

test('who begins another game is looked for no longer, and spoils nobody’s search', async () => {
  const [ann, bob] = [await newSeatedPlayer(server.home), await newSeatedPlayer(server.home)]
  await enqueue(ann)
  await ann.send('startQuickGame', { boardSize: 9, playerColor: 'BLACK', opponentRank: '9k', rules: 'chinese' })
  expect((await enqueue(bob)).data.status).toBe('QUEUED')
  expect((await ann.ask(current)).data.status).toBe('CANCELLED')
})

test('who signs out is looked for no longer, but on another device', async () => {
  const { home } = server
  const [ann, bob] = [await newSeatedPlayer(home), await newSeatedPlayer(home)]
  const tablet = {
    address: '127.0.0.1',
    host: 'localhost',
    secure: false,
    type: 'web',
    label: 'Tablet',
    languages: 'en',
  }
  const { accessToken: token } = await openSession(home, ann.id, tablet, 'PASSWORD')
  const logout = 'mutation logout { logout { ok } }'
  const { data } = await enqueue(ann, 13)
  await ask(home, logout, {}, { token })
  expect((await ann.ask(current)).data).toEqual(data)
  await ann.ask(logout)
  expect((await enqueue(bob, 13)).data.status).toBe('QUEUED')
  await bob.ask(logout)
})

test('of many searches that begin at once the last one holds', async () => {
  const ann = await newSeatedPlayer(server.home)
  const tickets = await Promise.all(Array.from({ length: 10 }, () => enqueue(ann, 13)))
  expect(tickets.map(({ code }) => code)).toEqual(Array(10).fill(undefined))
  const { ticketId, status } = (await ann.ask(current)).data
  expect([status, tickets.map(({ data }) => data.ticketId)]).toEqual(['QUEUED', expect.arrayContaining([ticketId])])
})

test('nobody is led to a room before it stands, or to one that a dying process never opened', async () => {
  const ann = await newSeatedPlayer(server.home)
  const { ticketId } = (await enqueue(ann, 13)).data
  const match = (seconds: number) =>
    server.home.database.query(
      `update match_tickets set status = 'MATCHED', room_id = 'never', closed_at = now() - make_interval(secs => $2)
       where id = $1`,
      [ticketId, seconds],
    )
  await match(0)
  expect((await ann.ask(current)).data).toMatchObject({ ticketId, status: 'MATCHED', roomId: null })
  await match(6)
  expect((await ann.ask(current)).data).toMatchObject({ ticketId, status: 'CANCELLED', roomId: null })
})
