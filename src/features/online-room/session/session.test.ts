import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { positionReached } from '#core/engine/estimate/game-state.ts'
import { lastStoneMove } from '#core/go/stone.ts'
import { chargeClockForMove, clockRemaining, shownTime } from './clock.ts'
import { buildAuthoritativeGameState } from './estimate-state.ts'
import { GameSessionContractError, parseClock, parseGameSession } from './game-session.ts'
import { buildOptimisticView, preflightMove } from './own-move.ts'
import { applyRoomEvent } from './room-event.ts'
import { moveNumbers, PositionCache } from './shown-position.ts'
import { boardText, moveJson, sessionJson, stateJson, testClock, testEvent, testSession } from './test-session.ts'

const at = (column: number, row: number) => ({ column, row })

describe('a session', () => {
  it.each([
    [
      { gameVersion: 12, stateVersion: undefined },
      { stateVersion: 12, gameVersion: 12 },
    ],
    [
      { gameVersion: null, stateVersion: '7' },
      { stateVersion: 7, gameVersion: 7 },
    ],
    [
      { komi: '6.5', status: 'scoring' },
      { komi: 6.5, status: 'scoring' },
    ],
    [
      { komi: true, status: 'later' },
      { komi: 7.5, status: 'waiting' },
    ],
    [{ rules: 'martian' }, { rules: undefined }],
    [{ ratingEligible: 'true' }, { ratingEligible: false }],
    [{ seats: null, players: [{ userId: 'late' }] }, { seats: [expect.objectContaining({ userId: 'late' })] }],
    [
      { positionEstimate: { allowed: true, policy: 'NEW' } },
      { positionEstimate: expect.objectContaining({ allowed: false, policy: 'disabled' }) },
    ],
    [
      { board: 'short', position: { stones: [{ color: 'WHITE', vertex: 'C3' }] } },
      { stones: [{ ...at(2, 6), color: 'white' }] },
    ],
    // The column lies beyond a board of nine lines.
    [{ position: { koPoint: 'T3' } }, { koPoint: undefined }],
  ])('reads %j', (json, read) => {
    expect(testSession(json)).toMatchObject(read)
  })

  it('is none without its start or its setup', () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    for (const member of ['start', 'setup']) {
      expect(() => parseGameSession(sessionJson({ [member]: null }))).toThrow(GameSessionContractError)
    }
  })
})

describe('a clock', () => {
  const clock = (changes = {}) => parseClock({ ...testClock, byoPeriodMs: 30_000, ...changes })!
  const overtime = (blackByoLeft: number, blackByoTimeMs: number) => ({ blackMainMs: 0, blackByoLeft, blackByoTimeMs })

  it.each([
    [{ blackMainMs: 1500 }, 2000, { ms: 29_500, periods: 3 }],
    [overtime(2, 10_000), 25_000, { ms: 15_000, periods: 1 }],
    [overtime(1, 5000), 6000, { ms: 0 }],
    [{ blackMainMs: 1000, blackByoLeft: 0 }, 1000, { ms: 0 }],
    [{ runningColor: 'WHITE' }, 5000, { ms: 60_000 }],
  ])('with %j left reads after %i ms', (changes, elapsed, shown) => {
    expect(clockRemaining(clock(changes), 'black', elapsed)).toEqual(shown)
  })

  it.each([
    [{ blackMainMs: 5000 }, 7000, { mainMs: 0, periods: 3, periodMs: 30_000 }],
    [{ blackMainMs: 5000 }, 40_000, { mainMs: 0, periods: 2, periodMs: 30_000 }],
    [{ blackMainMs: 5000 }, 400_000, { mainMs: 0, periods: 0, periodMs: 30_000 }],
    [{ runningColor: 'WHITE' }, 7000, { mainMs: 60_000 }],
  ])('with %j left is charged for a move of %i ms', (changes, elapsed, left) => {
    const after = chargeClockForMove(clock(changes), 'black', elapsed)
    expect(after.black).toMatchObject(left)
    expect(after.running).toBe('white')
  })

  it('runs on from when the server read it, until the game pauses', () => {
    vi.useFakeTimers()
    const playing = testSession()
    const scoring = testSession({ status: 'SCORING' })
    const afterOutage = testSession({ clock: { ...testClock, lastTickAt: '2026-03-10T12:00:02Z' } })
    vi.advanceTimersByTime(3000)
    expect(shownTime(playing, 'black')).toEqual({ ms: 57_000 })
    expect(shownTime(playing, 'white')).toEqual({ ms: 90_000 })
    expect(shownTime(scoring, 'black')).toEqual({ ms: 60_000 })
    expect(shownTime(afterOutage, 'black')).toEqual({ ms: 59_000 })
    vi.useRealTimers()
  })
})

describe('an event', () => {
  const played = testSession({ moves: [moveJson(1, 'C3'), moveJson(2, 'D4'), moveJson(3, 'E5')] })
  const labels = (session: typeof played) => session.moves.map(({ point }) => point && `${point.column},${point.row}`)

  it.each([
    [
      'follows a move',
      { type: 'MOVE_PLAYED', move: moveJson(4, 'F6'), state: stateJson(4) },
      ['2,6', '3,5', '4,4', '5,3'],
    ],
    [
      'comes twice',
      { type: 'MOVE_PLAYED', state: stateJson(3, { lastMove: moveJson(3, 'E5') }) },
      ['2,6', '3,5', '4,4'],
    ],
    ['skips a move', { type: 'MOVE_PLAYED', move: moveJson(5, 'F6'), state: stateJson(5) }, ['2,6', '3,5', '4,4']],
    ['takes moves back', { type: 'UNDO_APPLIED', state: stateJson(1, { lastMove: moveJson(1, 'C3') }) }, ['2,6']],
    [
      'is a pass',
      { type: 'MOVE_PASSED', move: moveJson(4, null), state: stateJson(4) },
      ['2,6', '3,5', '4,4', undefined],
    ],
    [
      'starts anew',
      { type: 'SNAPSHOT', snapshot: { boardSize: 9, moves: [moveJson(1, 'A9')] }, state: stateJson(1) },
      ['0,0'],
    ],
  ])('that %s', (_, event, moves) => {
    expect(labels(applyRoomEvent(played, testEvent({ sequence: 9, gameVersion: 5, ...event })))).toEqual(moves)
  })

  it('keeps what it does not tell of', () => {
    const scoring = testSession({ status: 'SCORING', score: { deadStones: ['C3'] } })
    const { clock: _, ...state } = stateJson(0, { board: 'unreadable', positionHash: null })
    const next = applyRoomEvent(scoring, testEvent({ sequence: 4, gameVersion: 2, state }))
    expect(next).toMatchObject({ score: undefined, status: 'playing', positionHash: 'start', lastEventSequence: 4 })
    expect(next.clock).toBe(scoring.clock)
  })

  it('tells who is there, and leaves their names alone', () => {
    const players = [
      {
        userId: 'you',
        seatColor: 'WHITE',
        connectionState: 'OFFLINE_GRACE',
        disconnectDeadline: '2026-03-10T12:03:00Z',
      },
      { userId: 'new', seatColor: 'BLACK' },
    ]
    const next = applyRoomEvent(
      played,
      testEvent({ presenceVersion: 7, presence: { startPhase: 'COUNTDOWN', players } }),
    )
    expect(next.seats.map(({ userId, displayName, connection }) => [userId, displayName, connection])).toEqual([
      ['me', 'Ann', 'online'],
      ['you', 'Bo', 'offlineGrace'],
      ['new', undefined, 'online'],
    ])
    expect(next).toMatchObject({ presenceVersion: 7, gameVersion: 1, start: { phase: 'countdown', revision: 1 } })
  })
})

describe('an own move', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  // White's stone in the corner has one liberty left.
  const stones = { '0,0': 'W', '1,0': 'B', '8,7': 'W', '7,8': 'W' }
  const session = testSession({ board: boardText(9, stones), position: { koPoint: 'd4', capturedWhite: 1 } })

  it.each([
    [at(0, 1), undefined],
    [at(1, 0), 'occupied'],
    [at(3, 5), 'ko'],
    [at(8, 8), 'suicide'],
    [at(9, 0), 'outOfBounds'],
  ])('at %j is refused here for %s', (point, reason) => {
    expect(preflightMove(session, point, 'black')).toBe(reason)
  })

  it('shows at once, with what it takes and who is next', () => {
    vi.advanceTimersByTime(4000)
    const next = buildOptimisticView(session, at(0, 1), 'black')!
    expect(next.stones).toHaveLength(4)
    expect(next).toMatchObject({ toPlay: 'white', captured: { black: 0, white: 2 }, koPoint: undefined })
    expect(next.clock).toMatchObject({ running: 'white' })
    expect(next.moves.at(-1)).toMatchObject({ number: 1, captured: [at(0, 0)] })
    expect(buildOptimisticView(session, at(0, 1), 'white')).toBeUndefined()
    expect(buildOptimisticView(testSession({ rules: '?' }), at(0, 1), 'black')).toBeUndefined()
  })
})

describe('the shown position', () => {
  // Black takes the corner stone with the third move, white plays there again with the sixth.
  const moves = [
    moveJson(1, 'B9'),
    moveJson(2, 'A9'),
    moveJson(3, 'A8', ['A9']),
    moveJson(4, 'E5'),
    moveJson(5, null),
    moveJson(6, null),
  ]
  const setup = { initialStones: [{ color: 'BLACK', vertex: 'G7' }] }

  it('goes back to any move, handicap stones and all', () => {
    const history = new PositionCache()
    const session = testSession({ moves, setup })
    expect([0, 2, 3, 99].map((count) => history.stonesAfter(count, session).length)).toEqual([1, 3, 3, 4])
    const seen = history.stonesAfter(3, session)
    const longer = testSession({ moves: [...moves, moveJson(7, 'J1')], setup })
    expect(history.stonesAfter(3, longer)).toBe(seen)
    const other = testSession({ moves: [moveJson(1, 'J1')], setup })
    expect(history.stonesAfter(1, other)).toContainEqual({ ...at(8, 8), color: 'black' })
  })

  it('numbers the stones that still stand', () => {
    const { moves: read } = testSession({ moves })
    expect([...moveNumbers(read, 'all')]).toEqual([
      ['1,0', 1],
      ['0,1', 3],
      ['4,4', 4],
    ])
    expect([...moveNumbers(read, 'lastNumber')]).toEqual([['4,4', 4]])
    expect(moveNumbers(read, 'lastRed').size).toBe(0)
    expect(lastStoneMove(read)?.number).toBe(4)
  })
})

describe('an estimate', () => {
  const moves = [moveJson(1, 'C3'), moveJson(2, 'D4'), moveJson(3, null)]
  const allowed = { positionEstimate: { allowed: true, policy: 'ASSISTED_CASUAL' }, moves, nextToPlay: 'WHITE' }
  const board = boardText(9, { '2,6': 'B', '3,5': 'W' })

  it('is made of the game as the server has it', () => {
    const state = buildAuthoritativeGameState(testSession({ ...allowed, board }))
    expect(positionReached(state)).toMatchObject({ moves: { length: 3 }, toPlay: 'white' })
  })

  it.each([
    ['the room forbids it', { board, positionEstimate: null }],
    ['the stones are being counted', { board, status: 'SCORING' }],
    ['a move is missing', { board, moves: [moveJson(1, 'C3'), moveJson(3, 'D4')] }],
    ['the moves lead to another board', { board: boardText(9, { '2,6': 'B', '3,5': 'B' }) }],
  ])('is refused when %s', (_, changes) => {
    expect(() => buildAuthoritativeGameState(testSession({ ...allowed, ...changes }))).toThrow()
  })
})
