import { expect, test } from 'vitest'
import { pause } from '#core/alarm.ts'
import { beginGame, newSeatedPlayer, type SeatedPlayer } from '../../testing/players.ts'
import { follow } from '../../testing/server.ts'
import { testServer } from '../../testing/test-server.ts'
import { roomsOf } from '../all.ts'
import { resign } from '../game/play.ts'
import { markAway, markBack, startGame } from '../game/seats.ts'
import { watchToken } from './watching.ts'

const watchDelayMs = 1200
const server = testServer({ housePlayers: false, watchDelayMs })

async function game() {
  const { home } = server
  const [ann, bob, eve] = await Promise.all(['Ann', 'Bob', 'Eve'].map((name) => newSeatedPlayer(home, { name })))
  const roomId = await beginGame(ann!, bob!)
  await roomsOf(home).change(roomId, startGame)
  return { roomId, ann: ann!, bob: bob!, eve: eve! }
}

const fields = `delayMs moves { moveNo vertex } session {
  status board result lastEventSequence ratingSettlements { userId } clock { blackMainMs }
  seats { userId displayName connectionState connectionEpoch } }`
const look = (player: SeatedPlayer, roomId: string, token = watchToken(server.home, roomId)) =>
  player.ask(
    `query spectateGame($roomId: ID!, $token: String!) { spectateGame(roomId: $roomId, token: $token) { ${fields} } }`,
    { roomId, token },
  )

const listen = (player: SeatedPlayer, roomId: string, afterSequence: number) =>
  follow(
    server.home,
    `subscription SpectateChannel($roomId: ID!, $token: String!, $afterSequence: Long) {
      spectateChannel(roomId: $roomId, token: $token, afterSequence: $afterSequence) {
        sequence type clientCommandId state { phase result moveNo } move { vertex }
        presence { startPhase } negotiation { canDraw } snapshot { moves { vertex } seats { displayName connectionState } } } }`,
    { roomId, token: watchToken(server.home, roomId), afterSequence },
    player,
  ) as Promise<{ next: () => Promise<Record<string, unknown> & { sequence: number }>; close: () => void }>

test('a link shows the game some seconds late, to its end, and nothing of what is between the two', async () => {
  const { roomId, ann, bob, eve } = await game()
  await pause(watchDelayMs + 200)
  await ann.play(roomId, 'C3')
  const token = 'query gameSession($roomId: ID!) { gameSession(roomId: $roomId) { spectatorToken } }'
  const { spectatorToken } = (await ann.ask(token, { roomId })).data
  const { data } = await look(eve, roomId, spectatorToken)
  expect(data).toMatchObject({ delayMs: watchDelayMs, moves: [], session: { status: 'PLAYING', result: null } })
  expect(data.session.seats[0]).toEqual({
    userId: ann.id,
    displayName: 'Ann',
    connectionState: 'ONLINE',
    connectionEpoch: null,
  })

  const channel = await listen(eve, roomId, data.session.lastEventSequence)
  const start = performance.now()
  expect(await channel.next()).toMatchObject({
    sequence: data.session.lastEventSequence + 1,
    type: 'MOVE_PLAYED',
    move: { vertex: 'C3' },
    clientCommandId: null,
  })
  expect(performance.now() - start).toBeGreaterThan(watchDelayMs / 2)

  await ann.send(
    'requestGameNegotiation',
    { roomId, kind: 'DRAW', expectedGameVersion: 1, requestId: 'draw' },
    '{ canDraw }',
  )
  await bob.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'r' })
  let event = await channel.next()
  while (!event.state) {
    expect(event).toMatchObject({ type: 'NOTHING', presence: null, negotiation: null })
    event = await channel.next()
  }
  expect(event).toMatchObject({ type: 'GAME_ENDED', state: { phase: 'ABORTED' }, presence: null, negotiation: null })
  channel.close()
})

test('watchers see that a player is offline, and back', async () => {
  const { roomId, ann, bob, eve } = await game()
  await pause(watchDelayMs + 200)
  const { data } = await look(eve, roomId)
  const channel = await listen(eve, roomId, data.session.lastEventSequence)
  const states = async () => {
    for (;;) {
      const { snapshot } = (await channel.next()) as { snapshot?: { seats: { connectionState: string }[] } }
      if (snapshot) return snapshot.seats.map(({ connectionState }) => connectionState)
    }
  }
  const rooms = roomsOf(server.home)
  await rooms.change(roomId, (room, now) => markAway(room, ann.id, now))
  expect(await states()).toEqual(['OFFLINE_GRACE', 'ONLINE'])
  await ann.play(roomId, 'C3')
  expect(await states()).toEqual(['ONLINE', 'ONLINE'])
  await rooms.change(roomId, (room, now) => markAway(room, bob.id, now))
  expect(await states()).toEqual(['ONLINE', 'OFFLINE_GRACE'])
  await rooms.change(roomId, (room, now) => markBack(room, bob.id, now))
  expect(await states()).toEqual(['ONLINE', 'ONLINE'])
  channel.close()
})

test('the last event is seen too when it comes from a process whose clock is ahead', async () => {
  const { roomId, ann, eve } = await game()
  const { data } = await look(eve, roomId)
  const channel = await listen(eve, roomId, data.session.lastEventSequence)
  const { sequence } = await roomsOf(server.home).change(roomId, (room, now) =>
    resign(room, { playerId: ann.id }, now + 60_000),
  )
  let event = await channel.next()
  while (event.sequence < sequence) event = await channel.next()
  expect(event.type).toBe('GAME_ENDED')
  channel.close()
})

test('only the link leads to a game, also after the server has started anew', async () => {
  const { roomId, ann, eve } = await game()
  const token = watchToken(server.home, roomId)
  expect((await look(eve, roomId, `${token.slice(1)}A`)).code).toBe('SPECTATE_FORBIDDEN')
  expect((await look(eve, 'nowhere')).code).toBe('ROOM_NOT_FOUND')
  await ann.play(roomId, 'C3')
  await server.restart()
  await pause(watchDelayMs + 200)
  const { data } = await look(eve, roomId, token)
  expect(data.moves).toEqual([{ moveNo: 1, vertex: 'C3' }])
  // Who comes without having seen anything gets what there was.
  const channel = await listen(eve, roomId, 0)
  expect((await channel.next()).sequence).toBe(1)
  channel.close()
})
