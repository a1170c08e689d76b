import { beforeAll, expect, test, vi } from 'vitest'
import { EngineClient } from '#core/engine/engine-client.ts'
import { newSeatedPlayer, type SeatedPlayer } from '../../testing/players.ts'
import { testServer } from '../../testing/test-server.ts'
import { roomsOf } from '../all.ts'
import { playMove } from '../game/play.ts'
import { pointOf, type Room, type Seat, toPlay } from '../game/room.ts'
import { proposeScore } from '../game/scoring.ts'
import { openRoom, startGame } from '../game/seats.ts'
import { kindOf, paceOf } from './pace.ts'

// Short periods make the server's players quick. With one engine, tasks come one after another.
const server = testServer({ gameTime: '0+1000x2', engineThreads: 1, trustProxy: true })
let ann: SeatedPlayer
beforeAll(async () => {
  ann = await newSeatedPlayer(server.home)
})

async function quickGame(playerColor = 'BLACK', rules = 'chinese') {
  const { data } = await ann.send('startQuickGame', {
    boardSize: 9,
    playerColor,
    opponentRank: '18k',
    rules,
  })
  return data
}

/** Keeps the only engine, so that none of the server's players can move. Returns what sets it free. */
async function holdEngine() {
  const ends: (() => void)[] = []
  const held = server.home.engines.run('game', () => new Promise<void>((end) => ends.push(end)))
  await expect.poll(() => ends.length).toBe(1)
  return () => {
    ends[0]!()
    return held
  }
}

/** Plays moves for both players in one step, before the server's one can think; "-" is a pass. */
const playOut = (roomId: string, moves: string) =>
  roomsOf(server.home).change(roomId, (before, now) =>
    moves.split(' ').reduce((room, text, moveNo) => {
      const { playerId } = room.seats.find(({ color }) => color === (moveNo % 2 === 0 ? 'black' : 'white'))!
      return playMove(room, { playerId, vertex: text === '-' ? undefined : text, turn: room.turn, moveNo }, now)
    }, before),
  )

const vertices = async (roomId: string) =>
  (await ann.session(roomId)).moves.map(({ vertex }: { vertex: string | null }) => vertex ?? '-')

test("one of the server's players answers, lets a move be taken back, passes and agrees to the count", async () => {
  const { roomId, status } = await quickGame()
  expect(status).toBe('PLAYING')
  await ann.play(roomId, 'E5')
  await expect.poll(async () => (await vertices(roomId)).length).toBe(2)

  const { gameVersion } = await ann.session(roomId)
  const undo = { roomId, kind: 'UNDO', expectedGameVersion: gameVersion, requestId: 'undo' }
  await ann.send('requestGameNegotiation', undo, '{ canUndo }')
  await expect.poll(() => vertices(roomId)).toEqual([])

  // The rest is played out by hand: black below, white above, and nothing left to do.
  const moves =
    'A4 A6 B4 B6 C4 C6 D4 D6 E4 E6 F4 F6 G4 G6 H4 H6 J4 J6 A5 C8 B5 G8 C5 E8 D5 B8 E5 H8 F5 D8 G5 F8 H5 - J5 -'
  await playOut(roomId, moves)
  await ann.play(roomId, '-')
  const room = async () => ann.session(roomId)
  await expect.poll(async () => (await room()).score?.result).toBe('B+1.5')
  // Living stones that are marked as dead come back.
  const marked = { roomId, vertex: 'A6', expectedGameVersion: (await room()).gameVersion, clientCommandId: 'marked' }
  expect((await ann.send('toggleDeadStone', marked)).data.score.result).not.toBe('B+1.5')
  await expect.poll(async () => (await room()).score.result).toBe('B+1.5')
  const { gameVersion: version } = await room()
  await ann.send('confirmScore', { roomId, expectedGameVersion: version, clientCommandId: 'agreed' })
  await expect.poll(async () => (await room()).finishReason).toBe('SCORE_CONFIRMED')
})

test("none of the server's players agrees to a count before the dead stones are found", async () => {
  const freeEngine = await holdEngine()
  const { roomId } = await quickGame()
  await playOut(roomId, 'A4 A6 B4 B6 C4 C6 D4 D6 E4 E6 F4 F6 G4 G6 H4 H6 J4 J6 E8 G8 - -')
  // The engine has been busy for so long that everybody has looked at the count by now.
  const proposed = await roomsOf(server.home).change(roomId, (room, now) => proposeScore(room, [], now - 5000))
  expect(proposed.score?.result).toMatch(/^B/)
  await ann.send('confirmScore', { roomId, expectedGameVersion: proposed.gameVersion, clientCommandId: 'agreed' })
  await freeEngine()
  await expect
    .poll(async () => (await ann.session(roomId)).score)
    .toMatchObject({ result: 'W+7.5', deadStones: ['E8'] })
  await ann.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'left' })
})

test("one of the server's players who has lost gives up", async () => {
  const { roomId } = await quickGame()
  // White has seven stones without room for an eye, and black the rest of the board.
  await playOut(roomId, 'A8 A9 B8 B9 C8 C9 D8 D9 E8 E9 F8 F9 G8 G9 H8 - J8 - C3 - G3 - E5 - C5 - G5 - E3 -')
  await ann.play(roomId, 'E2')
  await expect.poll(async () => (await ann.session(roomId)).result).toBe('B+R')
})

test('where every stone counts, dead ones are taken before the game is over', async () => {
  const { roomId } = await quickGame('BLACK', 'tromp-taylor')
  // White has the larger part of the board, and two black stones lie dead in it.
  const moves =
    'C1 D1 C2 D2 C3 D3 C4 D4 C5 D5 C6 D6 C7 D7 C8 D8 C9 D9 B2 F2 B5 F5 B8 F8 H3 H2 H7 G3 - J3 - H8 - G7 - J7'
  await playOut(roomId, moves)
  const room = () => ann.session(roomId)
  await expect
    .poll(
      async () => {
        const { status, nextToPlay, score } = await room()
        if (status === 'PLAYING' && nextToPlay === 'BLACK') await ann.play(roomId, '-')
        return score?.result
      },
      { timeout: 30_000, interval: 200 },
    )
    .toMatch(/^W/)
  await ann.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'left' })
})

test.each([
  ['W', 'that has hardly begun', 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4 F6 D4'],
  ['B', 'that white would win', 'C6 F4 D4 F6 D7 F8 E8 E7 D8 E3 D3 D2 C2 E2 C3 D6 D5 E6 C5 E9 D9 F9 D1'],
  [
    'W',
    'that black is about to win',
    'C4 G4 D7 F6 F7 G6 E6 G7 F8 G8 G9 H9 F9 E5 D5 E3 E4 F4 F5 G5 D3 E5 E2 D4 C3 F2 E4 E1 F3 G3 F5 E3 E5 D2 C2',
  ],
])('no count that says %s ends a game %s', async (winner, _, moves) => {
  const freeEngine = await holdEngine()
  const { roomId } = await quickGame('WHITE')
  await playOut(roomId, moves)
  await freeEngine()
  const text = `mutation adjudicateGame($input: GameAdjudicationInput!) { adjudicateGame(input: $input) { result } }`
  const { data: count } = await ann.ask(text, { input: { roomId, boardSize: 9 } })
  expect(count.result[0]).toBe(winner)
  const { gameVersion } = await ann.session(roomId)
  const offer = { roomId, kind: 'SCORE', scoreResult: count.result, expectedGameVersion: gameVersion, requestId: 'won' }
  expect((await ann.send('requestGameNegotiation', offer, '{ canScore }')).code).toBeUndefined()
  const answer = async () => (await roomsOf(server.home).get(roomId)).negotiation?.status
  await expect.poll(answer).not.toBe('PENDING')
  expect((await ann.session(roomId)).status).toBe('PLAYING')
  await ann.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'left' })
})

test('games that are begun and left keep no engine from others', async () => {
  const { engines } = server.home
  const freeEngine = await holdEngine()
  const thinking = vi.spyOn(EngineClient.prototype, 'chooseMove')
  for (let left = 1; left <= 3; left++) {
    const { roomId } = await quickGame('WHITE')
    await expect.poll(() => engines.waiting).toBe(left)
    await ann.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'left' })
  }
  await freeEngine()
  await engines.run('game', async () => {})
  expect(thinking).not.toHaveBeenCalled()
  thinking.mockRestore()
})

test('a move belongs to the process that thinks about it, but never for long: it may die', async () => {
  const freeEngine = await holdEngine()
  const { roomId } = await quickGame('WHITE')
  const dueAt = async () => {
    const [room] = await server.home.database.query<{ house_at: Date }>('select house_at from rooms where id = $1', [
      roomId,
    ])
    return room!.house_at.getTime()
  }
  await expect.poll(dueAt).toBeGreaterThan(Date.now())
  const first = await dueAt()
  expect(first).toBeLessThan(Date.now() + 6000)
  await expect.poll(dueAt, { timeout: 5000 }).toBeGreaterThan(first)
  await ann.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: 'left' })
  await freeEngine()
})

/** Everybody calls from somewhere else. */
let networks = 0
const elsewhere = () => newSeatedPlayer(server.home, { address: `198.51.100.${++networks}` })

test('games that sleep keep nobody from the server’s players', async () => {
  const { home } = server
  const quick = { boardSize: 9, playerColor: 'BLACK', opponentRank: '18k', rules: 'chinese' }
  const begin = async () => (await elsewhere()).send('startQuickGame', quick)
  const codes = await Promise.all(Array.from({ length: 6 }, begin))
  expect(codes.map(({ code }) => code)).toEqual(Array(6).fill(undefined))
  expect((await begin()).code).toBe('NOBODY_FREE')
  await home.database.query(`update rooms set played_at = now() - interval '2 minutes'`)
  expect((await begin()).code).toBeUndefined()
})

test('no more of the server’s players sit down at once than the engines can carry', async () => {
  const { database } = server.home
  await database.query(`update rooms set played_at = now() - interval '2 minutes'`)
  const quick = { boardSize: 9, playerColor: 'BLACK', opponentRank: '18k', rules: 'chinese' }
  for (let game = 0; game < 5; game++) await (await elsewhere()).send('startQuickGame', quick)
  for (const boardSize of [9, 13, 19]) {
    const player = await elsewhere()
    await player.send('enqueueMatch', { kind: 'RANKED', boardSize, rules: 'chinese' }, '{ ticketId }')
  }
  await database.query('update match_tickets set house_at = now()')
  const waiting = async () => (await database.query(`select 1 from match_tickets where status = 'QUEUED'`)).length
  await expect.poll(waiting).not.toBe(3)
  expect(await waiting()).toBe(2)
  // Else they sit down with those whom the next test sends.
  await database.query(`delete from match_tickets where status = 'QUEUED'`)
})

test('one network cannot take all of the server’s players', async () => {
  const { database } = server.home
  await database.query(`update rooms set played_at = now() - interval '2 minutes'`)
  const quick = { boardSize: 9, playerColor: 'BLACK', opponentRank: '18k', rules: 'chinese' }
  const from = async (address: string) =>
    (await newSeatedPlayer(server.home, { address })).send('startQuickGame', quick).then(({ code }) => code ?? 'PLAYS')
  const codes: string[] = []
  for (let game = 0; game < 6; game++) codes.push(await from(`2001:db8:7:${game}::1`))
  expect(codes).toEqual([...Array(4).fill('PLAYS'), 'NOBODY_FREE', 'NOBODY_FREE'])
  expect(await from('203.0.113.20')).toBe('PLAYS')
})

test('a class behind one address gets what nobody else waits for, but for one', async () => {
  const { database } = server.home
  await database.query(`update rooms set played_at = now() - interval '2 minutes'`)
  const ranks = ['30k', '26k', '22k', '18k', '14k', '10k', '6k']
  for (const rank of ranks) {
    const player = await newSeatedPlayer(server.home, { address: '203.0.113.30', rank })
    await player.send('enqueueMatch', { kind: 'RANKED', boardSize: 9, rules: 'chinese' }, '{ ticketId }')
  }
  const other = await newSeatedPlayer(server.home, { address: '203.0.113.31', rank: '3d' })
  await other.send('enqueueMatch', { kind: 'RANKED', boardSize: 9, rules: 'chinese' }, '{ ticketId }')
  const waiting = async () => (await database.query(`select 1 from match_tickets where status = 'QUEUED'`)).length
  await database.query('update match_tickets set house_at = now() where player_id <> $1', [other.id])
  await expect.poll(waiting).toBe(4)
  await database.query('update match_tickets set house_at = now()')
  await expect.poll(waiting).toBe(3)
  await database.query(`delete from match_tickets where status = 'QUEUED'`)
})

test('a move takes as long as it deserves, and never the time that is left', () => {
  const seat = { color: 'white' } as Seat
  const room = (size: number, moves: number, mainMs: number, periodMs = 30_000) =>
    ({
      size,
      moves: Array(moves),
      time: { periodMs },
      clocks: { white: { mainMs, periods: 3, periodMs } },
    }) as unknown as Room
  const between = (from: number, to: number) => (ms: number) => ms >= from && ms <= to
  for (const chance of [0, 0.5, 0.99]) {
    expect(paceOf(room(19, 100, 600_000), seat, 'near', chance)).toSatisfy(between(1500, 10_000))
    expect(paceOf(room(19, 100, 600_000), seat, 'forced', chance)).toSatisfy(between(500, 2000))
    expect(paceOf(room(19, 4, 600_000), seat, 'free', chance)).toSatisfy(between(800, 8000))
    expect(paceOf(room(9, 30, 0, 3000), seat, 'free', chance)).toSatisfy(between(500, 1000))
  }
  expect(paceOf(room(19, 100, 600_000), seat, 'free', 0.99)).toSatisfy(between(20_000, 40_000))
})

test.each([
  ['forced', 'saves its stone', 'C3 C4 G7 D3 G6 C2', 'B3'],
  ['forced', 'takes a stone', 'C3 C4 G7 D3 G6 C2 E7', 'B3'],
  ['near', 'answers', 'C3 E5 G7', 'F7'],
  ['free', 'goes elsewhere', 'C3 E5 G7', 'C5'],
])('a move is %s when it %s', (kind, _, moves, answer) => {
  const sitter = (playerId: string) => ({ playerId, name: null, avatarUrl: null, rank: null, isHouse: true })
  const time = { mainMs: 60_000, periods: 0, periodMs: 0 }
  const setting = {
    id: 'room',
    mode: 'CASUAL',
    size: 9,
    rules: 'chinese',
    estimate: 'DISABLED',
    byHand: false,
  } as const
  const begun = startGame(openRoom({ ...setting, time }, { black: sitter('black'), white: sitter('white') }, 0), 0)
  const room = moves.split(' ').reduce((before, vertex, moveNo) => {
    const playerId = moveNo % 2 === 0 ? 'black' : 'white'
    return playMove(before, { playerId, vertex, turn: before.turn, moveNo }, 0)
  }, begun)
  expect(kindOf(room, toPlay(room), pointOf(room, answer))).toBe(kind)
})
