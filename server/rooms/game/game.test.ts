import { beforeEach, describe, expect, test } from 'vitest'
import type { GameRule } from '#core/go/rules.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { houseTasks } from './house.ts'
import { answerNegotiation, requestNegotiation } from './negotiation.ts'
import { playMove, resign } from './play.ts'
import type { Room } from './room.ts'
import { confirmScore, continuePlay, proposeScore, toggleDeadStone } from './scoring.ts'
import { markAway, markBack, openRoom, type RoomSetting, setReadiness, sitDown, takeSeat } from './seats.ts'
import { atTime, nextDue } from './time.ts'
import { currentClock, sessionOf } from './wire.ts'

const minute = 60_000
const sitter = (playerId: string) => ({ playerId, name: playerId, avatarUrl: null, rank: '5k', isHouse: false })
const idOf = (color: StoneColor) => (color === 'black' ? 'ann' : 'bob')

let now: number
let room: Room
beforeEach(() => {
  now = 1_800_000_000_000
  room = begin()
})

/** A game whose clocks have begun to run. */
function begin(setting: Partial<RoomSetting> = {}): Room {
  const opened = openRoom(
    {
      id: 'room',
      mode: 'CASUAL',
      size: 9,
      rules: 'chinese',
      estimate: 'DISABLED',
      time: { mainMs: 5 * minute, periods: 3, periodMs: 20_000 },
      byHand: false,
      ...setting,
    },
    { black: sitter('ann'), white: sitter('bob') },
    now,
  )
  const ready = ['ann', 'bob'].reduce((r, playerId) => setReadiness(r, { playerId, revision: 1 }, now), opened)
  now += 3000
  return atTime(ready, now)
}

/** Plays in turns; "-" is a pass. */
function play(text: string, thinkMs = 1000) {
  for (const vertex of text.split(' ')) {
    now += thinkMs
    const { turn, moves } = room
    const playerId = idOf(sessionOf(room, '', now).nextToPlay === 'BLACK' ? 'black' : 'white')
    room = playMove(room, { playerId, vertex: vertex === '-' ? undefined : vertex, turn, moveNo: moves.length }, now)
  }
}

const codeOf = (action: () => unknown) => {
  try {
    action()
    return undefined
  } catch (error) {
    return (error as { extensions: { code: string } }).extensions.code
  }
}

const eleven = 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'

describe('moves', () => {
  const ko = 'D5 E5 C4 F4 D3 E3 H1 D4 E4'
  test.each<[string, string, StoneColor, string, string | undefined]>([
    ['a free point', 'C3', 'white', 'G7', undefined],
    ['a taken point', 'C3', 'white', 'C3', 'OCCUPIED_POINT'],
    ['beyond a small board', 'C3', 'white', 'K5', 'INVALID_MOVE'],
    ['no point at all', 'C3', 'white', 'I5', 'INVALID_MOVE'],
    ['out of turn', 'C3', 'black', 'G7', 'NOT_YOUR_TURN'],
    ['suicide', 'A2 H9 B1', 'white', 'A1', 'SUICIDE_PROHIBITED'],
    ['ko', ko, 'white', 'D4', 'KO_PROHIBITED'],
  ])('%s', (_name, before, color, vertex, code) => {
    play(before)
    const { turn, moves } = room
    const command = { playerId: idOf(color), vertex, turn, moveNo: moves.length }
    expect(codeOf(() => playMove(room, command, now))).toBe(code)
    // A refusal leaves everything as it was.
    expect(room.moves.length).toBe(moves.length)
  })

  test('a move for an older position is refused, one of a stranger too', () => {
    play('C3 G7')
    const command = { playerId: 'ann', vertex: 'D4', turn: room.turn, moveNo: 2 }
    expect(codeOf(() => playMove(room, { ...command, turn: 1 }, now))).toBe('STALE_GAME_VERSION')
    expect(codeOf(() => playMove(room, { ...command, playerId: 'eve' }, now))).toBe('ROOM_FORBIDDEN')
  })

  test('captures are counted, told, and forbid to take back at once', () => {
    play(ko)
    const session = sessionOf(room, 'ann', now)
    expect(session).toMatchObject({ koPoint: 'D4', position: { capturedWhite: 1, capturedBlack: 0 } })
    expect(session.moves.at(-1)).toMatchObject({ vertex: 'E4', captured: ['D4'], moveNo: 9 })
  })
})

describe('the clock', () => {
  test('a move costs its player the time it took, byo-yomi comes back whole', () => {
    play('C3', 10_000)
    expect(room.clocks.black.mainMs).toBe(5 * minute - 10_000)
    play('G7', 5 * minute + 15_000)
    expect(room.clocks.white).toEqual({ mainMs: 0, periods: 3, periodMs: 20_000 })
    play('G3 C7', 25_000)
    expect(room.clocks.white.periods).toBe(2)
  })

  test('the way to the server is not charged, beyond half a second it is', () => {
    const move = { playerId: 'ann', vertex: 'C3', turn: room.turn, moveNo: 0 }
    expect(playMove(room, { ...move, thinkMs: 2700 }, now + 3000).clocks.black.mainMs).toBe(5 * minute - 2700)
    expect(playMove(room, { ...move, thinkMs: 0 }, now + 3000).clocks.black.mainMs).toBe(5 * minute - 2500)
    expect(playMove(room, { ...move, thinkMs: -2000 }, now + 100).clocks.black.mainMs).toBe(5 * minute)
  })

  test('time that runs out ends the game although nobody moves', () => {
    play(eleven)
    const due = nextDue(room)!
    expect(atTime(room, due - 1)).toBe(room)
    expect(sessionOf(atTime(room, due), 'ann', due)).toMatchObject({
      status: 'FINISHED',
      finishReason: 'CLOCK_TIMEOUT',
      result: 'B+T',
      finishVersion: 'room',
    })
  })

  test('whoever hears of it late sees the time as it is then', () => {
    play('C3')
    const { clock } = room.news.at(-1)!.state!
    expect(currentClock(clock, now + 7000)).toMatchObject({ whiteMainMs: 5 * minute - 7000, blackMainMs: 299_000 })
    // Before it runs again after an outage, it says when it will.
    expect(currentClock(clock, now - 3000)).toBe(clock)
  })
})

describe('the end', () => {
  const finished = (reason: string, result: string | undefined) => ({
    status: result ? 'FINISHED' : 'ABORTED',
    end: result ? { reason, result } : { reason },
  })

  test.each<[string, string, string, string | undefined]>([
    ['after eleven moves', eleven, 'RESIGN', 'W+R'],
    ['earlier', 'C3 G7', 'TOO_FEW_MOVES', undefined],
  ])('resigning %s', (_name, moves, reason, result) => {
    play(moves)
    room = resign(room, { playerId: 'ann' }, now)
    expect(room).toMatchObject(finished(reason, result))
    expect(codeOf(() => resign(room, { playerId: 'bob' }, now))).toBe('GAME_FINISHED')
    expect(nextDue(room)).toBeUndefined()
  })

  // Black holds the lower part of the board, white the upper one; a white stone lies dead below.
  const split = 'A4 A6 B4 B6 C4 C6 D4 D6 E4 E6 F4 F6 G4 G6 H4 H6 J4 J6 E8 E2'

  test.each<[GameRule, string, string]>([
    ['chinese', '- -', 'W+7.5'],
    ['newZealand', '- -', 'W+7.5'],
    ['ing', '- - - -', 'W+8'],
    ['japanese', '- -', 'W+6.5'],
    ['korean', '- -', 'W+6.5'],
    ['aga', '- -', 'W+7.5'],
  ])('counting under %s rules', (rules, passes, result) => {
    room = begin({ rules })
    play(`${split} ${passes}`)
    expect(room.status).toBe('SCORING')
    expect(room.running).toBeUndefined()
    room = proposeScore(room, [], now)
    const version = room.gameVersion
    room = toggleDeadStone(room, { playerId: 'ann', vertex: 'E2', version }, now)
    room = toggleDeadStone(room, { playerId: 'bob', vertex: 'E8', version: room.gameVersion }, now)
    room = confirmScore(room, { playerId: 'ann', version: room.gameVersion }, now)
    expect(room.status).toBe('SCORING')
    // Both may have tapped at the same moment.
    room = confirmScore(room, { playerId: 'bob', version: room.gameVersion - 1 }, now)
    expect(room).toMatchObject(finished('SCORE_CONFIRMED', result))
  })

  test('two passes end a game under AGA rules whoever was the first to pass', () => {
    room = begin({ rules: 'aga' })
    play('E5 - -')
    expect(room.status).toBe('SCORING')
  })

  test('nobody agrees to a count that has changed meanwhile', () => {
    play(`${split} - -`)
    room = proposeScore(room, [{ column: 4, row: 7 }], now)
    const seen = room.gameVersion
    room = toggleDeadStone(room, { playerId: 'ann', vertex: 'E2', version: seen }, now)
    expect(codeOf(() => confirmScore(room, { playerId: 'bob', version: seen }, now))).toBe('STALE_GAME_VERSION')
  })

  test('under Tromp-Taylor rules every stone counts', () => {
    room = begin({ rules: 'trompTaylor' })
    play(`${split} - -`)
    room = proposeScore(room, [{ column: 4, row: 7 }], now)
    expect(room.score?.dead).toEqual([])
    const toggle = { playerId: 'ann', vertex: 'E2', version: room.gameVersion }
    expect(codeOf(() => toggleDeadStone(room, toggle, now))).toBe('INVALID_MOVE')
  })

  test.each([true, false])('under Tromp-Taylor rules nobody wins by dead stones alone (goes on: %s)', (goesOn) => {
    room = begin({ rules: 'trompTaylor' })
    play(`${split.replace('E2', '-')} -`)
    const found = [{ column: 4, row: 1 }]
    room = proposeScore(room, found, now)
    expect(room.score?.result).toBe('B+20.5')
    if (goesOn) {
      room = continuePlay(room, { playerId: 'bob', version: room.gameVersion }, now)
      play('D8')
    }
    now = nextDue(room)!
    room = atTime(proposeScore(atTime(room, now), found, now), now)
    expect(room).toMatchObject(finished('ADMIN_ADJUDICATED', 'W+7.5'))
  })

  test('players who go on need two new passes', () => {
    play(`${split} - -`)
    room = continuePlay(room, { playerId: 'bob', version: room.gameVersion }, now)
    expect(room).toMatchObject({ status: 'PLAYING', running: { color: 'black' } })
    play('-')
    expect(room.status).toBe('PLAYING')
    play('-')
    expect(room.status).toBe('SCORING')
  })

  test('a game ends with what a record can hold', () => {
    play(split)
    const { moves } = room
    room = { ...room, moves: Array.from({ length: 998 }, (_, index) => moves[index % moves.length]!) }
    play('E5')
    expect(room.status).toBe('PLAYING')
    play('D5')
    expect(room.status).toBe('SCORING')
    const goOn = { playerId: 'ann', version: room.gameVersion }
    expect(codeOf(() => continuePlay(room, goOn, now))).toBe('ROOM_NOT_PLAYING')
  })

  test('players who never agree get the count of the server', () => {
    play(`${split} - -`)
    room = atTime(room, now + 10_000)
    expect(room.score?.dead).toEqual([])
    room = toggleDeadStone(room, { playerId: 'ann', vertex: 'A6', version: room.gameVersion }, now)
    room = atTime(room, now + 10 * minute)
    expect(room).toMatchObject(finished('ADMIN_ADJUDICATED', 'W+7.5'))
    expect(room.score).toMatchObject({ dead: [], result: 'W+7.5' })
  })

  test('an engine that was busy still finds the dead stones, unless somebody has marked some or agreed', () => {
    play(`${split} - -`)
    const found = [{ column: 4, row: 7 }]
    room = atTime(room, now + 10_000)
    const marked = toggleDeadStone(room, { playerId: 'ann', vertex: 'A6', version: room.gameVersion }, now)
    const agreed = confirmScore(room, { playerId: 'ann', version: room.gameVersion }, now)
    for (const touched of [marked, agreed]) {
      const { dead, confirmed, version } = touched.score!
      const told = proposeScore(touched, found, now)
      expect(told.score).toMatchObject({ dead, confirmed, version })
      // If they never agree, it holds all the same.
      expect(atTime(told, now + 10 * minute)).toMatchObject({ status: 'FINISHED', score: { dead: ['E2'] } })
    }
    expect(proposeScore(room, found, now).score).toMatchObject({ dead: ['E2'], proposed: ['E2'] })
  })

  describe('a game that white has won', () => {
    const won = finished('ADMIN_ADJUDICATED', 'W+7.5')
    const found = [
      { column: 4, row: 7 },
      { column: 4, row: 1 },
    ]
    const goOn = (playerId = 'ann') => {
      room = continuePlay(room, { playerId, version: room.gameVersion }, now)
    }
    /** As the server does once it has looked at the board. */
    const count = () => {
      room = atTime(proposeScore(room, found, now), now)
    }
    beforeEach(() => {
      play(`${split} - -`)
      count()
      room = confirmScore(room, { playerId: 'bob', version: room.gameVersion }, now)
    })

    test.each<[string, () => void]>([
      [
        'has left',
        () => {
          now += minute
          room = markAway(room, 'bob', now)
          goOn()
        },
      ],
      [
        'has just left',
        () => {
          goOn()
          play('A5')
          room = markAway(room, 'bob', now + minute)
          now += 4 * minute
        },
      ],
      [
        'has left, as black then does',
        () => {
          goOn()
          play('A5')
          room = markAway(markAway(room, 'bob', now + minute), 'ann', now + minute)
          now += 4 * minute
        },
      ],
      [
        'has played on, and both leave',
        () => {
          goOn()
          play('E1 D8')
          room = markAway(markAway(room, 'ann', now + minute), 'bob', now + 2 * minute)
          now += 5 * minute
        },
      ],
      [
        'looks no more',
        () => {
          goOn()
          play('A5')
          now = nextDue(room)!
        },
      ],
      [
        'has answered, passes, and looks no more',
        () => {
          goOn()
          play('E1 D8 F1 - A5')
          now = nextDue(room)!
        },
      ],
      [
        'passes again',
        () => {
          goOn()
          play('- -')
        },
      ],
      [
        'passes again and again',
        () => {
          for (const moves of ['E1 - -', '- F1 - -']) {
            goOn()
            play(moves)
            expect(room.isFinalCount).toBeUndefined()
            count()
          }
          goOn()
        },
      ],
    ])('is won when white %s', (_name, happens) => {
      happens()
      room = atTime(room, now)
      count()
      expect(room).toMatchObject(won)
    })

    test('goes on for whoever does', () => {
      goOn()
      play('E1 D8')
      expect(atTime(markAway(room, 'bob', now + minute), now + 4 * minute).end).toMatchObject({ result: 'B+F' })
      expect(atTime(room, nextDue(room)!).end).toMatchObject({ result: 'W+T' })
      play('- -')
      expect(room).toMatchObject({ status: 'SCORING', isFinalCount: undefined })
    })
  })

  test('who marks stones again and again does not put the end off for ever', () => {
    play(`${split} - -`)
    room = proposeScore(room, [], now)
    for (let minutes = 4; minutes < 10; minutes += 4) {
      const at = now + minutes * minute
      room = atTime(room, at)
      room = toggleDeadStone(room, { playerId: 'ann', vertex: 'A6', version: room.gameVersion }, at)
    }
    expect(atTime(room, now + 10 * minute)).toMatchObject(finished('ADMIN_ADJUDICATED', 'W+7.5'))
  })
})

describe('agreements', () => {
  const ask = (kind: 'DRAW' | 'UNDO' | 'SCORE', playerId: string, scoreResult?: string) => {
    room = requestNegotiation(room, { id: 'r1', kind, playerId, version: room.gameVersion, scoreResult }, now)
  }
  const answer = (accept: boolean, playerId = 'bob') => {
    room = answerNegotiation(room, { id: 'r1', playerId, accept }, now)
  }

  test.each<[string, string, string]>([
    ['with the reply', 'C3 G7 G3 C7', 'C3 G7'],
    ['without one', 'C3 G7 G3', 'C3 G7'],
  ])('a move is taken back %s', (_name, moves, left) => {
    play(moves)
    const { turn } = room
    ask('UNDO', 'ann')
    answer(true)
    expect(room.moves.map(({ vertex }) => vertex).join(' ')).toBe(left)
    expect(room).toMatchObject({ running: { color: 'black' }, negotiation: { status: 'ACCEPTED' }, turn: turn + 1 })
    play('D5')
  })

  test('who allows a takeback in byo-yomi begins the next turn with a whole period', () => {
    play('C3', 1000)
    play('G7', 5 * minute + 1000)
    play('G3', 1000)
    now += 39_000
    ask('UNDO', 'ann')
    answer(true)
    play('D5')
    expect(room.clocks.white).toEqual({ mainMs: 0, periods: 2, periodMs: 20_000 })
  })

  test('one of the server’s players answers a request before playing on', () => {
    room = { ...room, seats: room.seats.map((seat) => ({ ...seat, isHouse: seat.playerId === 'bob' })) }
    const tasks = () => houseTasks(room).map(({ task }) => task)
    play('C3')
    expect(tasks()).toEqual(['move'])
    ask('UNDO', 'ann')
    expect(tasks()).toEqual(['answer'])
    answer(false)
    expect(tasks()).toEqual(['move'])
  })

  test('a draw ends the game, a refused one does not', () => {
    play(eleven)
    ask('DRAW', 'ann')
    expect(codeOf(() => answer(true, 'ann'))).toBe('NEGOTIATION_NOT_ALLOWED')
    answer(false)
    expect(room).toMatchObject({ status: 'PLAYING', negotiation: { status: 'DECLINED' } })
    room = { ...room, negotiation: undefined }
    ask('DRAW', 'ann')
    answer(true)
    expect(room.end).toMatchObject({ reason: 'DRAW_AGREED', result: '0' })
  })

  test('a counted result ends the game as it was offered', () => {
    play(eleven)
    ask('SCORE', 'ann', 'W+3.5')
    answer(true)
    expect(room.end).toMatchObject({ reason: 'SCORE_CONFIRMED', winner: 'white', result: 'W+3.5', margin: 3.5 })
  })

  test.each<[string, () => void]>([
    ['a minute', () => (room = atTime(room, now + minute))],
    ['the next move', () => play('D5')],
  ])('a request lapses with %s', (_name, pass) => {
    play('C3 G7')
    ask('DRAW', 'ann')
    pass()
    expect(room.negotiation?.status).toBe('EXPIRED')
    expect(room.news.at(-1)).toMatchObject({ negotiation: { canDraw: true, pending: { status: 'EXPIRED' } } })
  })
})

describe('who is there', () => {
  test('a friend sits down, both say that they are ready, the game begins after three seconds', () => {
    const setting = { ...room, byHand: true, estimate: 'DISABLED' } as const
    let friends = openRoom(setting, { black: sitter('ann') }, now)
    friends = setReadiness(friends, { playerId: 'ann', revision: 1 }, now)
    friends = sitDown(friends, sitter('bob'), now)
    expect(codeOf(() => sitDown(friends, sitter('eve'), now))).toBe('ROOM_FULL')
    expect(codeOf(() => setReadiness(friends, { playerId: 'ann', revision: 1 }, now))).toBe('STALE_START_REVISION')
    for (const playerId of ['ann', 'bob']) friends = setReadiness(friends, { playerId, revision: 2 }, now)
    expect(friends.start.phase).toBe('PREPARING')
    for (const playerId of ['ann', 'bob']) {
      friends = setReadiness(friends, { playerId, revision: 2, byHand: true }, now)
    }
    expect(friends.start).toMatchObject({ phase: 'COUNTDOWN', startsAt: now + 3000 })
    expect(setReadiness(friends, { playerId: 'bob', revision: 2, byHand: false }, now).start.phase).toBe('PREPARING')
    expect(atTime(friends, now + 3000)).toMatchObject({ status: 'PLAYING', running: { color: 'black' } })
    const slow = markAway(friends, 'ann', now - 10 * minute)
    // Nothing ends by it yet, so no time runs out.
    expect(slow.seats[0]).toMatchObject({ isOnline: false, offlineUntil: undefined })
    expect(atTime(atTime(slow, now + 3000), now + 4000).status).toBe('PLAYING')
  })

  test.each([
    ['a friend who is to say so', 'CASUAL', true, 30 * minute],
    ['an app that says so by itself', 'CASUAL', false, minute],
    ['an app that says so by itself in a ranked game', 'RANKED', false, 15_000],
  ] as const)('%s has its time to get ready', (_who, mode, byHand, time) => {
    const setting = { ...room, mode, byHand, estimate: 'DISABLED' } as const
    const opened = openRoom(setting, { black: sitter('ann'), white: sitter('bob') }, now)
    const left = markAway(opened, 'bob', now)
    expect(atTime(left, now + time - 1).status).toBe('WAITING')
    expect(atTime(left, now + time)).toMatchObject({ status: 'ABORTED', end: { reason: 'WAITING_TIMEOUT' } })
    // Friends who are both there may begin later.
    expect(atTime(opened, now + time).status).toBe(byHand ? 'WAITING' : 'ABORTED')
  })

  test('white begins with handicap, and the stones are told', () => {
    room = begin({ handicap: 3 })
    play('E5')
    expect(room.moves[0]?.color).toBe('white')
    expect(sessionOf(room, 'ann', now)).toMatchObject({ komi: 0.5, setup: { handicap: 3, nextToPlay: 'WHITE' } })
    expect(sessionOf(room, 'ann', now).setup.initialStones).toHaveLength(3)
  })

  test('the seat belongs to the run where the player opened the room last', () => {
    const resume = (run: string, isOpening: boolean) => {
      const [next, status] = takeSeat(room, { playerId: 'ann', run, isOpening }, now)
      room = next
      return status
    }
    expect(resume('phone', true)).toBe('RESUMED')
    expect(resume('phone', false)).toBe('ALREADY_ONLINE')
    expect(resume('tablet', true)).toBe('RESUMED')
    expect(resume('phone', false)).toBe('SESSION_REPLACED')
    expect(resume('phone', true)).toBe('RESUMED')
    expect(resume('tablet', false)).toBe('SESSION_REPLACED')
    // A device that lies elsewhere opens the game by itself.
    expect(resume('computer', false)).toBe('SESSION_REPLACED')
    room = markAway(room, 'ann', now)
    expect(resume('computer', false)).toBe('RESUMED')
  })

  test('who stays away loses, unless both do', () => {
    play(eleven)
    room = { ...room, running: undefined }
    expect(markAway(room, 'ann', now)).toBe(room)
    now += minute
    const alone = markAway(room, 'ann', now)
    expect(atTime(markBack(alone, 'ann', now + minute), now + 4 * minute).status).toBe('PLAYING')
    expect(atTime(alone, now + 3 * minute).end).toMatchObject({ reason: 'DISCONNECT_FORFEIT', result: 'W+F' })
    const nobody = markAway(alone, 'bob', now + 2 * minute)
    expect(atTime(nobody, now + 4 * minute)).toBe(nobody)
    const back = markBack(nobody, 'bob', now + 4 * minute)
    expect(atTime(back, now + 4 * minute).end).toMatchObject({ reason: 'DISCONNECT_FORFEIT', result: 'W+F' })
    expect(atTime(nobody, now + 5 * minute)).toMatchObject({ status: 'ABORTED', end: { reason: 'MUTUAL_DISCONNECT' } })
  })
})

test('events are numbered without gaps, and versions only grow', () => {
  play(`${eleven} - -`)
  const events = room.news
  expect(events.map(({ sequence }) => sequence)).toEqual(events.map((_, index) => index + 1))
  for (const [index, event] of events.slice(1).entries()) {
    expect(event.gameVersion).toBeGreaterThanOrEqual(events[index]!.gameVersion)
    expect(event.presenceVersion).toBeGreaterThanOrEqual(events[index]!.presenceVersion)
  }
})
