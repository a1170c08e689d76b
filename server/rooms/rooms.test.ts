import { beforeAll, describe, expect, test, vi } from 'vitest'
import { closeAccount } from '../leaving/deletion.ts'
import { beginGame, newSeatedPlayer, type SeatedPlayer } from '../testing/players.ts'
import { ask } from '../testing/server.ts'
import { testServer } from '../testing/test-server.ts'
import { roomsOf } from './all.ts'
import { tell } from './game/event.ts'
import { resign } from './game/play.ts'
import { heartbeatMs, markAway, startGame } from './game/seats.ts'
import { atTime } from './game/time.ts'

const server = testServer({ housePlayers: false })

/** Two players whose game has begun; nobody waits for the countdown. */
async function game(setting: object = {}): Promise<readonly [string, SeatedPlayer, SeatedPlayer]> {
  const { home } = server
  const [ann, bob] = await Promise.all([newSeatedPlayer(home, { name: 'Ann' }), newSeatedPlayer(home, { name: 'Bob' })])
  const roomId = await beginGame(ann, bob, setting)
  await roomsOf(home).change(roomId, startGame)
  return [roomId, ann, bob]
}

const eleven = 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'

async function playAll(roomId: string, players: readonly [SeatedPlayer, SeatedPlayer], moves: string) {
  for (const [index, vertex] of moves.split(' ').entries()) {
    const { code } = await players[index % 2]!.play(roomId, vertex)
    expect(code, vertex).toBeUndefined()
  }
}

test('a friend comes by invitation, both hear of every move, and the record knows who won', async () => {
  const [roomId, ann, bob] = await game()
  const events = await bob.listen(roomId, (await bob.session(roomId)).lastEventSequence)
  const played = await ann.play(roomId, 'C3')
  expect(played.data).toMatchObject({ move: { moveNo: 1, vertex: 'C3' }, state: { phase: 'PLAYING' } })
  expect(await events.next()).toMatchObject({
    sequence: played.data.eventSequence,
    type: 'MOVE_PLAYED',
    clientCommandId: played.data.clientCommandId,
    move: { vertex: 'C3' },
  })
  events.close()
  await playAll(roomId, [bob, ann], eleven.split(' ').slice(1).join(' '))
  const { gameVersion } = await ann.session(roomId)
  const { data } = await bob.send('resignGame', {
    roomId,
    expectedGameVersion: gameVersion,
    clientCommandId: bob.commandId(),
  })
  expect(data).toMatchObject({ status: 'FINISHED', result: 'B+R', finishReason: 'RESIGN', finishVersion: roomId })
  const stats = await ann.ask('query userStats { userStats { gamesPlayed wins losses winRate } }')
  expect(stats.data).toEqual({ gamesPlayed: 1, wins: 1, losses: 0, winRate: 1 })
})

describe('bad input is refused, and the room goes on', () => {
  let roomId: string
  let players: Record<string, SeatedPlayer>
  beforeAll(async () => {
    const [id, ann, bob] = await game()
    roomId = id
    players = { ann, bob, eve: await newSeatedPlayer(server.home, { name: 'Eve' }) }
    await playAll(id, [ann, bob], 'C3 G7')
  })

  test.each<[string, string, string, object, string]>([
    ['on a stone', 'ann', 'C3', {}, 'OCCUPIED_POINT'],
    ['off the board', 'ann', 'K10', {}, 'INVALID_MOVE'],
    ['no point at all', 'ann', '\u0000', {}, 'INVALID_MOVE'],
    ['out of turn', 'bob', 'D4', {}, 'NOT_YOUR_TURN'],
    ['with an old version', 'ann', 'D4', { expectedTurnSequence: 1 }, 'STALE_GAME_VERSION'],
    ['with a number of moves that never was', 'ann', 'D4', { expectedMoveNo: -5 }, 'STALE_GAME_VERSION'],
    ['with an endless command id', 'ann', 'D4', { clientCommandId: 'x'.repeat(5000) }, 'INVALID_REQUEST'],
  ])('a move %s', async (_name, who, vertex, more, code) => {
    expect((await players[who]!.play(roomId, vertex, more)).code).toBe(code)
    expect((await players.ann!.session(roomId)).moves).toHaveLength(2)
  })

  test.each<[string, string, object]>([
    ['playMove', '{ gameVersion }', { vertex: 'D4', expectedMoveNo: 2, expectedTurnSequence: 3 }],
    ['resignGame', '{ id }', { expectedGameVersion: 9 }],
    ['confirmScore', '{ id }', { expectedGameVersion: 9 }],
    ['requestGameNegotiation', '{ canDraw }', { kind: 'DRAW', expectedGameVersion: 9, requestId: 'r' }],
  ])('%s by somebody without a seat', async (name, selection, more) => {
    const command = name === 'requestGameNegotiation' ? {} : { clientCommandId: 'eve-1' }
    const { code } = await players.eve!.send(name, { roomId, ...command, ...more }, selection)
    expect(code).toBe('ROOM_FORBIDDEN')
  })

  test("the room is nobody else's to see or hear", async () => {
    const query = 'query gameSession($roomId: ID!) { gameSession(roomId: $roomId) { id } }'
    expect((await players.eve!.ask(query, { roomId })).code).toBe('ROOM_FORBIDDEN')
    expect((await players.eve!.ask(query, { roomId: 'nothing' })).code).toBe('ROOM_NOT_FOUND')
    expect((await ask(server.home, query, { roomId })).code).toBe('UNAUTHENTICATED')
    const events = await players.eve!.listen(roomId)
    await expect(events.next()).rejects.toThrow('ROOM_FORBIDDEN')
    events.close()
  })
})

test('a command acts once, however often it arrives', async () => {
  const [roomId, ann, bob] = await game()
  const command = { clientCommandId: 'the-one', expectedMoveNo: 0, expectedTurnSequence: 1 }
  const answers = await Promise.all([1, 2, 3].map(() => ann.play(roomId, 'C3', command)))
  await bob.play(roomId, 'G7')
  answers.push(await ann.play(roomId, 'C3', command))
  for (const { data } of answers) expect(data).toEqual(answers[0]!.data)
  expect((await bob.session(roomId)).moves.map(({ vertex }: { vertex: string }) => vertex)).toEqual(['C3', 'G7'])
})

test('a room that nobody joined is given up once, however often that arrives', async () => {
  const ann = await newSeatedPlayer(server.home)
  const setting = { mode: 'CASUAL', creatorColor: 'BLACK', boardSize: 9, rules: 'chinese' }
  const { roomId } = (await ann.send('createRoomSession', setting)).data
  const command = { roomId, expectedGameVersion: 1, clientCommandId: 'enough' }
  for (let again = 0; again < 2; again++) {
    expect((await ann.send('resignGame', command)).data).toMatchObject({ status: 'ABORTED' })
  }
})

test('a player who was away hears everything again, or gets the room as it stands', async () => {
  const [roomId, ann, bob] = await game()
  const { lastEventSequence: start } = await ann.session(roomId)
  await playAll(roomId, [ann, bob], eleven)
  const some = await ann.listen(roomId, start + 8)
  const missed = [await some.next(), await some.next(), await some.next()]
  expect(missed.map(({ sequence, move }) => [sequence, move.moveNo])).toEqual([9, 10, 11].map((n) => [start + n, n]))
  some.close()

  await server.home.database.query('delete from room_events where room_id = $1 and sequence < 5', [roomId])
  const all = await bob.listen(roomId, 0)
  const { type, snapshot, sequence } = await all.next()
  expect([type, snapshot.moves.length, sequence]).toEqual(['SNAPSHOT', 11, start + 11])
  await bob.play(roomId, 'D4')
  expect(await all.next()).toMatchObject({ type: 'MOVE_PLAYED', sequence: start + 12 })
  all.close()
})

test('a clock that runs out ends the game although nobody asks', async () => {
  const [roomId, ann, bob] = await game()
  await playAll(roomId, [ann, bob], eleven)
  const events = await ann.listen(roomId, (await ann.session(roomId)).lastEventSequence)
  const almostUp = { mainMs: 300, periods: 0, periodMs: 0 }
  await roomsOf(server.home).change(roomId, (room) => ({ ...room, clocks: { black: almostUp, white: almostUp } }))
  expect(await events.next()).toMatchObject({ type: 'CLOCK_TIMEOUT', state: { result: 'B+T', recordId: roomId } })
  events.close()
})

test('clocks of whom a silent process serves stand still for a minute, and then run on', async () => {
  const { database } = server.home
  const silentFor = async (seconds: number) => {
    const [roomId, ann] = await game()
    await database.query('insert into room_processes (id, beat_at) values ($1, now() - make_interval(secs => $2))', [
      roomId,
      seconds,
    ])
    await database.query('update room_seats set process_id = $1 where room_id = $1 and player_id = $2', [
      roomId,
      ann.id,
    ])
    const almostUp = { mainMs: 20_000, periods: 0, periodMs: 0 }
    await roomsOf(server.home).changeFirst(roomId, (room, now) => ({
      ...room,
      sequence: room.sequence + 1,
      clocks: { black: almostUp, white: almostUp },
      running: { color: 'black', since: now - 1000 * seconds },
    }))
    return (await roomsOf(server.home).change(roomId, (room) => room)).status
  }
  expect(await silentFor(70)).toBe('PLAYING')
  expect(await silentFor(90)).toBe('ABORTED')
})

test('a game that both have broken off is kept for both, and counts for neither', async () => {
  const [roomId, ann, bob] = await game()
  await playAll(roomId, [ann, bob], eleven)
  const rooms = roomsOf(server.home)
  for (const { id } of [ann, bob]) {
    await rooms.change(roomId, (room, now) => markAway(room, id, now + heartbeatMs))
  }
  await rooms.change(roomId, (room, now) => atTime(room, now + 300_000))
  for (const player of [ann, bob]) {
    const records = await player.ask('query gameRecords { gameRecords { id result } }')
    expect(records.data).toEqual([{ id: roomId, result: null }])
    const stats = await player.ask('query userStats { userStats { gamesPlayed } }')
    expect(stats.data).toEqual({ gamesPlayed: 0 })
    const news = await player.ask('query notifications { notifications { nodes { type body action { entityId } } } }')
    expect(news.data.nodes).toEqual([{ type: 'GAME_OVER', body: '', action: { entityId: roomId } }])
  }
  expect(await server.home.database.query('select 1 from gold_entries where player_id = $1', [ann.id])).toEqual([])
})

test('who stays away is noticed, whatever is wrong with another room', async () => {
  const { database } = server.home
  const [[broken], [roomId, ann]] = [await game(), await game()]
  await database.query(`update rooms set state = '{}', sequence = sequence + 1, due_at = null where id = $1`, [broken])
  const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
  await database.query(
    `update room_seats set last_seen_at = now() - case when room_id = $1 then interval '2 minutes' else interval '1 minute' end
     where room_id in ($1, $2)`,
    [broken, roomId],
  )
  const connections = async () =>
    (await ann.session(roomId)).seats.map(({ connectionState }: { connectionState: string }) => connectionState)
  await expect.poll(connections).toEqual(['OFFLINE_GRACE', 'OFFLINE_GRACE'])
  await database.query('delete from rooms where id = $1', [broken])
  silent.mockRestore()
})

test('after an outage the server goes on, whatever is wrong with one of its rooms', async () => {
  const { database } = server.home
  const [[broken], [roomId, ann]] = [await game(), await game()]
  const silent = vi.spyOn(console, 'error').mockImplementation(() => {})
  await database.query(`update rooms set state = '{}', sequence = sequence + 1 where id = $1`, [broken])
  await database.query(`update room_pulse set beat_at = beat_at - interval '60 days'`)
  await server.restart()
  expect((await ann.session(roomId)).status).toBe('PLAYING')
  await database.query('delete from rooms where id = $1', [broken])
  silent.mockRestore()
})

test('a change is told of once the transaction around it is kept, and never when that fails', async () => {
  const [roomId, ann] = await game()
  const { database } = server.home
  const rooms = roomsOf(server.home)
  const heard: string[] = []
  const stop = rooms.watch(({ id, status }) => id === roomId && heard.push(status))
  const giveUp = () => rooms.change(roomId, (room, now) => resign(room, { playerId: ann.id }, now))
  const failing = database.transaction(async () => {
    await giveUp()
    throw new Error('The way to the database is lost')
  })
  await expect(failing).rejects.toThrow()
  expect(heard).toEqual([])
  await database.transaction(async () => {
    await giveUp()
    expect(heard).toEqual([])
  })
  expect(heard).toEqual(['ABORTED'])
  stop()
})

test('of two devices the one has the seat where the room was opened last', async () => {
  const [roomId, ann] = await game()
  const tablet = { ...ann, device: 'a tablet' }
  const resume = (device: string, deviceId: string, more = {}) =>
    ask(
      server.home,
      'mutation resumeRoom($input: ResumeRoomInput!) { resumeRoom(input: $input) { status connectionEpoch } }',
      { input: { roomId, deviceId, ...more } },
      { ...ann, device },
    )
  const beat = (connectionEpoch: number) =>
    ann.send('roomHeartbeat', { roomId, connectionEpoch }, '{ accepted code lastEventSequence }')

  const phone = (await resume(ann.device, 'run 1')).data
  expect(phone.status).toBe('RESUMED')
  expect((await beat(phone.connectionEpoch)).data).toMatchObject({ accepted: true })
  // The line swallows an answer, and the phone asks again: whichever it hears, it has the seat.
  expect((await resume(ann.device, 'run 1')).data.status).toBe('ALREADY_ONLINE')
  await roomsOf(server.home).change(roomId, (room, now) => markAway(room, ann.id, now))
  await resume(ann.device, 'run 1', { lastKnownStateVersion: 3 })
  expect((await beat(phone.connectionEpoch)).data).toMatchObject({ accepted: true })
  expect((await resume(tablet.device, 'run 2')).data.status).toBe('RESUMED')
  expect((await beat(phone.connectionEpoch)).data).toMatchObject({ accepted: false, code: 'SESSION_REPLACED' })
  expect((await ann.play(roomId, 'C3')).code).toBe('SESSION_REPLACED')
  expect((await resume(ann.device, 'run 1', { lastKnownStateVersion: 3 })).data.status).toBe('SESSION_REPLACED')
  expect((await resume(ann.device, 'run 1')).data.status).toBe('RESUMED')
  expect((await ann.play(roomId, 'C3')).code).toBeUndefined()
})

test.each([
  ['createRoomSession', { mode: 'CASUAL', creatorColor: 'BLACK' }, 'roomId'],
  ['startQuickGame', { playerColor: 'BLACK', opponentRank: '18k' }, 'roomId'],
  ['enqueueMatch', { kind: 'RANKED' }, 'ticketId'],
])('an app that asks for the same over two lines at once begins one thing: %s', async (name, input, id) => {
  const player = await newSeatedPlayer(server.home)
  const begin = () => player.send(name, { ...input, boardSize: 9, rules: 'japanese' }, `{ ${id} }`)
  const answers = await Promise.all([begin(), begin(), begin()])
  expect(answers.map(({ code }) => code)).toEqual([undefined, undefined, undefined])
  expect(new Set(answers.map(({ data }) => data[id])).size).toBe(1)
})

const invite = 'mutation createFriendRoomInvite($roomId: ID!) { createFriendRoomInvite(roomId: $roomId) }'
const join = 'mutation joinFriendRoomInvite($token: String!) { joinFriendRoomInvite(token: $token) }'
const open = (player: SeatedPlayer, boardSize = 9) =>
  player.send('createRoomSession', { mode: 'CASUAL', creatorColor: 'BLACK', boardSize, rules: 'japanese' })

test('nobody plays two games, and who waits for a friend begins nothing else meanwhile', async () => {
  const ann = await newSeatedPlayer(server.home)
  const { data: room } = await open(ann)
  // An app that got no answer asks again.
  expect((await open(ann)).data.roomId).toBe(room.roomId)
  const choice = { boardSize: 13, rules: 'japanese' }
  const quick = { ...choice, playerColor: 'BLACK', opponentRank: '18k' }
  for (const { code } of [
    await open(ann, 13),
    await ann.send('startQuickGame', quick),
    await ann.send('enqueueMatch', { ...choice, kind: 'RANKED' }, '{ ticketId }'),
  ]) {
    expect(code).toBe('ACTIVE_GAME_EXISTS')
  }
  const bob = await newSeatedPlayer(server.home)
  const { data: token } = await ann.ask(invite, { roomId: room.roomId })
  expect(token).toMatch(/^[\w-]{50,512}$/)
  expect((await bob.ask(join, { token: token.replace(/.$/, token.endsWith('a') ? 'b' : 'a') })).code).toBe(
    'INVITE_INVALID',
  )
  expect((await bob.ask(join, { token })).data).toBe(room.roomId)
  expect((await open(ann, 13)).code).toBe('ACTIVE_GAME_EXISTS')
  const preview = 'query accountDeletionPreview { accountDeletionPreview { allowed blockers { code } } }'
  expect((await ann.ask(preview)).data).toEqual({ allowed: false, blockers: [{ code: 'ACTIVE_GAME' }] })
  const active = 'query activeGameSession { activeGameSession { roomId } }'
  expect((await ann.ask(active)).data).toEqual({ roomId: room.roomId })
  // Who comes too late goes on waiting elsewhere.
  const eve = await newSeatedPlayer(server.home)
  const { data: own } = await open(eve)
  expect((await eve.ask(join, { token })).code).toBe('ROOM_FULL')
  expect((await eve.session(own.roomId)).status).toBe('WAITING')
  await closeAccount(server.home, eve.id)
  expect((await roomsOf(server.home).get(own.roomId)).status).toBe('ABORTED')
})

test('who waits for a friend is led back to the room, but not for ever', async () => {
  const ann = await newSeatedPlayer(server.home)
  const { roomId } = (await open(ann)).data
  const activeAfter = async (minutes: number) => {
    await roomsOf(server.home).change(roomId, (room, now) =>
      tell({ ...room, createdAt: now - minutes * 60_000 }, 'PRESENCE_CHANGED', now, { changed: ['presence'] }),
    )
    return (await ann.ask('query activeGameSession { activeGameSession { roomId } }')).data
  }
  expect(await activeAfter(30)).toEqual({ roomId })
  expect(await activeAfter(90)).toBeNull()
  expect((await open(ann, 13)).code).toBeUndefined()
})

test('two who invite each other meet in one room, and who has left it hears that the friend is there', async () => {
  const { home } = server
  const players = [await newSeatedPlayer(home, { name: 'Ann' }), await newSeatedPlayer(home, { name: 'Bob' })] as const
  const [ann, bob] = players
  const rooms: string[] = []
  const tokens: string[] = []
  for (const player of players) {
    const { roomId } = (await open(player)).data
    rooms.push(roomId)
    tokens.push((await player.ask(invite, { roomId })).data)
  }
  expect((await bob.ask(join, { token: tokens[0] })).data).toBe(rooms[0])
  expect((await ann.ask(join, { token: tokens[1] })).data).toBe(rooms[0])

  const news = async () =>
    (await ann.ask('query notifications { notifications { nodes { action { entityId } } } }')).data.nodes
  expect(await news()).toEqual([])
  await home.database.query(`update room_seats set last_seen_at = now() - interval '30 seconds' where player_id = $1`, [
    ann.id,
  ])
  await expect.poll(news, { timeout: 10_000 }).toEqual([{ action: { entityId: rooms[0] } }])
})
