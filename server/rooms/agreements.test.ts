import { beforeAll, expect, test, vi } from 'vitest'
import { EngineClient } from '#core/engine/engine-client.ts'
import { beginGame, newSeatedPlayer, type SeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'
import { roomsOf } from './all.ts'
import { finish } from './game/finish.ts'
import { proposeScore } from './game/scoring.ts'
import { startGame } from './game/seats.ts'

const server = testServer({ gameTime: '600' })
let ann: SeatedPlayer
let bob: SeatedPlayer
beforeAll(async () => {
  ann = await newSeatedPlayer(server.home, { name: 'Ann' })
  bob = await newSeatedPlayer(server.home, { name: 'Bob' })
})

async function game(setting?: object): Promise<string> {
  const roomId = await beginGame(ann, bob, setting)
  await roomsOf(server.home).change(roomId, startGame)
  return roomId
}

async function play(roomId: string, moves: string) {
  for (const [index, vertex] of moves.split(' ').entries()) await [ann, bob][index % 2]!.play(roomId, vertex)
}

// Black holds the lower part of the board, white the upper one; a white stone has died below.
const settled =
  'A4 A6 B4 B6 C4 C6 D4 D6 E4 E6 F4 F6 G4 G6 H4 H6 J4 J6 A5 E2 B5 G8 C5 C8 D5 E8 E5 F8 F5 D8 G5 B8 H5 H8 J5 F2'

const countText = '{ result score { winner margin } deadStones { allDeadStones { row col } } provisional }'
const count = (player: SeatedPlayer, roomId: string) => {
  const text = `mutation adjudicateGame($input: GameAdjudicationInput!) { adjudicateGame(input: $input) ${countText} }`
  return player.ask(text, { input: { roomId, boardSize: 9 } })
}

test('three counts a game, one for each turn; their result can be agreed upon', async () => {
  const roomId = await game()
  await play(roomId, settled)
  const first = await count(ann, roomId)
  expect(first.data).toMatchObject({ deadStones: { allDeadStones: [] }, provisional: true })
  expect((await count(bob, roomId)).code).toBe('ROOM_COUNT_ALREADY_USED')
  const offer = async (scoreResult: string, requestId: string) =>
    ann.send(
      'requestGameNegotiation',
      { roomId, kind: 'SCORE', scoreResult, expectedGameVersion: (await ann.session(roomId)).gameVersion, requestId },
      '{ canScore pending { id requestedByMe canRespond status } }',
    )
  expect((await offer('B+80', 'r1')).code).toBe('NEGOTIATION_NOT_ALLOWED')
  expect((await offer(first.data.result, 'r2')).data.pending).toEqual({
    id: 'r2',
    requestedByMe: true,
    canRespond: false,
    status: 'PENDING',
  })
  for (const vertex of ['A1', 'A9']) {
    await ann.play(roomId, vertex)
    await bob.play(roomId, '-')
    expect((await count(bob, roomId)).code).toBeUndefined()
  }
  await ann.play(roomId, 'B1')
  expect((await count(bob, roomId)).code).toBe('ROOM_COUNT_LIMIT')
  await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
})

async function refereed(roomId: string) {
  const { gameVersion } = await ann.session(roomId)
  const text = `mutation refereeGame($roomId: ID!, $version: Long!) {
    refereeGame(roomId: $roomId, expectedGameVersion: $version) { status result finishReason } }`
  return ann.ask(text, { roomId, version: gameVersion })
}

test('the referee ends a settled game only, also while it is counted, and takes dead stones for dead', async () => {
  const roomId = await game()
  await play(roomId, 'E5')
  expect((await refereed(roomId)).code).toBe('ROOM_NOT_PLAYING')
  await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })

  for (const moves of [settled, `${settled} - -`]) {
    const other = await game()
    await play(other, moves)
    const ended = { status: 'FINISHED', result: 'B+1.5', finishReason: 'ADMIN_ADJUDICATED' }
    // The first proposal of the count may come in between.
    await expect.poll(async () => (await refereed(other)).data).toEqual(ended)
  }
})

test('the referee ends no game in which the other one is about to win', async () => {
  const roomId = await game()
  const moves =
    'F4 D4 F6 C6 D7 C7 C8 B8 D8 B9 D3 C3 E3 C2 D5 C5 D6 B7 E4 C4 D2 D1 E1 C1 F2 G3 G2 G4 G5 H5 H6 H2 H4 H3 J5 J4 J3 J2 ' +
    'J4 F3 H1 C9'
  await play(roomId, moves)
  expect((await refereed(roomId)).data).toMatchObject({ status: 'PLAYING' })
  await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
})

test('where every stone counts, the referee names no other winner than the count', async () => {
  const roomId = await game({ rules: 'tromp-taylor' })
  // Black has won once the two dead white stones are taken.
  await play(roomId, settled)
  expect((await refereed(roomId)).data.status).toBe('PLAYING')
  for (const moves of ['E1 -', 'F1 -', 'F3 -', 'E3 -', 'G2 -', 'D2 -']) await play(roomId, moves)
  await expect.poll(async () => (await refereed(roomId)).data).toMatchObject({ status: 'FINISHED', result: 'B+1.5' })
})

test('a point between both sides keeps no counted game open, and the board shows what decided a dispute', async () => {
  const roomId = await game()
  await play(roomId, `${settled.replace('J5', 'J3')} - -`)
  const { deadStones } = await vi.waitFor(async () => {
    const { score } = await ann.session(roomId)
    expect(score?.deadStones).toHaveLength(2)
    return score
  })
  const { gameVersion: expectedGameVersion } = await ann.session(roomId)
  await bob.send('toggleDeadStone', { roomId, vertex: 'E2', expectedGameVersion, clientCommandId: 'alive' })
  expect((await ann.session(roomId)).score.deadStones).not.toEqual(deadStones)
  const { data } = await refereed(roomId)
  expect(data).toMatchObject({ status: 'FINISHED', finishReason: 'ADMIN_ADJUDICATED' })
  expect((await ann.session(roomId)).score).toMatchObject({ deadStones, result: data.result })
})

test('dead stones are looked for again when an engine has failed', async () => {
  const roomId = await game()
  const looking = vi.spyOn(EngineClient.prototype, 'ownership').mockRejectedValueOnce(new Error('It has crashed'))
  await play(roomId, `${settled} - -`)
  await expect.poll(() => looking.mock.settledResults[0]?.type).toBe('rejected')
  looking.mockRestore()
  await roomsOf(server.home).change(roomId, (room, now) => proposeScore(room, [], now))
  await expect.poll(async () => (await ann.session(roomId)).score.deadStones).toHaveLength(2)
  await ann.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'left' })
})

// Three black stones in the upper left corner and the white ones around them: who attacks is taken himself.
const seki =
  'J5 J2 H5 H2 G5 G2 F5 F2 E5 E2 D5 D2 C5 C2 B5 B2 A5 A2 H6 H3 F6 F3 D6 D3 B6 B3 J7 J4 G7 H4 F7 G4 E7 F4 D7 E4 C7 D4 ' +
  'B7 C4 A7 B4 H8 A4 G8 F8 J9 E8 G9 D8 D9 C8 C9 B8 B9 A8 - F9 - -'

test.each([
  ['chinese', 'W+14.5'],
  ['japanese', 'W+12.5'],
])('nobody loses the stones of a seki by %s rules', async (rules, result) => {
  const roomId = await game({ rules })
  await play(roomId, seki)
  await expect.poll(async () => (await ann.session(roomId)).score?.result).toBe(result)
  for (const player of [ann, bob]) {
    const { gameVersion: expectedGameVersion } = await player.session(roomId)
    await player.send('confirmScore', { roomId, expectedGameVersion, clientCommandId: 'agreed' })
  }
  expect(await ann.session(roomId)).toMatchObject({ status: 'FINISHED', result })
})

test('after a game the two may play again, with the colours exchanged', async () => {
  const roomId = await game()
  await play(roomId, 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4')
  const state = `query rematchState($roomId: ID!) { rematchState(roomId: $roomId) { available
    offer { id status requestedByMe canRespond canCancel newRoomId } } }`
  expect((await ann.ask(state, { roomId })).data).toEqual({ available: false, offer: null })
  await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
  expect((await ann.ask(state, { roomId })).data).toEqual({ available: true, offer: null })

  const offerText = '{ id status canRespond newRoomId }'
  const input = { roomId, idempotencyKey: 'request-1' }
  const { data: offer } = await ann.send('requestRematch', input, offerText)
  expect((await ann.send('requestRematch', input, offerText)).data).toEqual(offer)
  expect((await bob.ask(state, { roomId })).data.offer).toMatchObject({ canRespond: true, newRoomId: null })
  const answer = { offerId: offer.id, accept: true, idempotencyKey: 'response-1' }
  const accepted = await Promise.all([1, 2].map(() => bob.send('respondRematch', answer, offerText)))
  const { newRoomId } = accepted[0]!.data
  expect(accepted.map(({ data }) => [data.status, data.newRoomId])).toEqual([1, 2].map(() => ['ACCEPTED', newRoomId]))
  expect((await ann.ask(state, { roomId })).data.offer).toMatchObject({ status: 'ACCEPTED', newRoomId })
  const { seats, start } = await ann.session(newRoomId)
  expect(seats.map(({ displayName }: { displayName: string }) => displayName)).toEqual(['Bob', 'Ann'])
  expect(start.phase).toBe('PREPARING')
})

test('two who both ask to play again do, and the page of their first game leads to the last one', async () => {
  ;[ann, bob] = [await newSeatedPlayer(server.home), await newSeatedPlayer(server.home)]
  const again = async (roomId: string): Promise<string> => {
    await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
    const requests = [ann, bob].map((player) =>
      player.send('requestRematch', { roomId, idempotencyKey: `again-${roomId}` }, '{ status newRoomId }'),
    )
    const answers = (await Promise.all(requests)).map(({ data }) => data)
    return answers.find(({ status }) => status === 'ACCEPTED').newRoomId
  }
  const first = await game()
  await play(first, 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4')
  const second = await again(first)
  await roomsOf(server.home).change(second, startGame)
  const third = await again(second)
  for (const player of [ann, bob]) {
    const { data } = await player.ask('query activeGameSession { activeGameSession { roomId } }')
    expect(data.roomId).toBe(third)
  }
  const state = 'query rematchState($roomId: ID!) { rematchState(roomId: $roomId) { offer { newRoomId } } }'
  expect((await ann.ask(state, { roomId: first })).data.offer.newRoomId).toBe(third)
})

test('an offer that is accepted and withdrawn at the same moment leaves nobody in a room', async () => {
  ;[ann, bob] = [await newSeatedPlayer(server.home), await newSeatedPlayer(server.home)]
  const roomId = await game()
  await play(roomId, 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4')
  await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
  const { data: offer } = await ann.send('requestRematch', { roomId, idempotencyKey: 'again' }, '{ id }')
  const withdraw = 'mutation cancelRematch($offerId: ID!) { cancelRematch(offerId: $offerId) { status } }'
  const rooms = roomsOf(server.home)
  const open = rooms.open.bind(rooms)
  vi.spyOn(rooms, 'open').mockImplementationOnce(async (room) => {
    const opened = await open(room)
    await ann.ask(withdraw, { offerId: offer.id })
    return opened
  })
  const answer = { offerId: offer.id, accept: true, idempotencyKey: 'yes' }
  expect((await bob.send('respondRematch', answer, '{ status }')).data.status).toBe('CANCELLED')
  for (const player of [ann, bob]) {
    expect((await player.ask('query activeGameSession { activeGameSession { id } }')).data).toBeNull()
  }
})

test("none of the server's players accepts a rematch that nobody waits for any longer", async () => {
  const eve = await newSeatedPlayer(server.home)
  const { roomId } = (
    await eve.send('startQuickGame', { boardSize: 9, playerColor: 'BLACK', opponentRank: '9k', rules: 'chinese' })
  ).data
  const rooms = roomsOf(server.home)
  await rooms.change(roomId, (room, now) => ({
    ...finish(room, 'RESIGN', now, { winner: 'white' }),
    status: 'FINISHED',
  }))
  const { data: offer } = await eve.send('requestRematch', { roomId, idempotencyKey: 'again' }, '{ id status }')
  expect(offer.status).toBe('PENDING')
  await server.home.database.query(
    `update rematch_offers set offered_at = now() - interval '1 hour', expires_at = now() - interval '59 minutes' where id = $1`,
    [offer.id],
  )
  const state = 'query rematchState($roomId: ID!) { rematchState(roomId: $roomId) { available offer { status } } }'
  expect((await eve.ask(state, { roomId })).data).toEqual({ available: true, offer: { status: 'EXPIRED' } })
})
