import { type ClockTime, timeAfter } from '#core/go/game-clock.ts'
import { positionDigest } from '#core/go/game-replay.ts'
import { boardText } from '#core/go/notation.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { rankIndex } from '#core/rating/ranks.ts'
import {
  firstPlayer,
  initialStones,
  isOver,
  isRated,
  labelOf,
  type PlayedMove,
  type Room,
  type Seat,
  seatOf,
  toPlay,
} from './room.ts'

export const iso = (time: number) => new Date(time).toISOString()
const isoOr = (time: number | undefined) => (time === undefined ? undefined : iso(time))
const wireColor = (color: StoneColor) => (color === 'black' ? 'BLACK' : 'WHITE')
const wireColorOr = (color: StoneColor | undefined) => color && wireColor(color)

export function stateOf(room: Room) {
  const { board, end, moves, size } = room
  const last = moves.at(-1)
  return {
    boardSize: size,
    board: boardText(board.position),
    moveNo: moves.length,
    turnSequence: room.turn,
    toPlay: wireColor(toPlay(room)),
    capturedBlack: board.captured.black,
    capturedWhite: board.captured.white,
    koPoint: board.ko,
    phase: room.status,
    consecutivePasses: passesInRow(room),
    winnerColor: wireColorOr(end?.winner),
    result: end?.result,
    finishReason: end?.reason,
    finishVersion: recordIdOf(room),
    recordId: recordIdOf(room),
    positionHash: positionHash(room),
    clock: clockOf(room),
    score: scoreOf(room),
    lastMove: last && moveOf(last, moves.length),
  }
}

/** A game and its record have the same id. */
const recordIdOf = ({ id, end }: Room) => (end?.hasRecord ? id : undefined)

export function positionHash(room: Room): string {
  return positionDigest(room, toPlay(room), room.moves.length, room.board.position.copyCells())
}

export function passesInRow({ moves, resumedAt = 0 }: Room): number {
  return moves.length - Math.max(moves.findLastIndex((move) => move.vertex) + 1, resumedAt)
}

export function moveOf({ color, vertex, captured = [], at, version }: PlayedMove, moveNo: number) {
  return {
    moveNo,
    color: wireColor(color),
    vertex,
    pass: vertex === undefined,
    captured,
    stateVersion: version,
    playedAt: iso(at),
  }
}

/** The clock as it stood when its running side began to think. */
function clockOf({ time, clocks, running, start }: Room) {
  if (start.phase !== 'STARTED' && !running) return fullClock(time, clocks)
  return { ...fullClock(time, clocks), runningColor: wireColorOr(running?.color), lastTickAt: isoOr(running?.since) }
}

interface WireClock {
  readonly mainTimeMs: number
  readonly byoPeriods: number
  readonly byoPeriodMs: number
  readonly blackMainMs: number
  readonly whiteMainMs: number
  readonly blackByoLeft: number
  readonly whiteByoLeft: number
  readonly blackByoTimeMs: number
  readonly whiteByoTimeMs: number
  readonly runningColor?: string
  readonly lastTickAt?: string
}

function fullClock(time: Room['time'], { black, white }: Room['clocks']): WireClock {
  return {
    mainTimeMs: time.mainMs,
    byoPeriods: time.periods,
    byoPeriodMs: time.periodMs,
    blackMainMs: black.mainMs,
    whiteMainMs: white.mainMs,
    blackByoLeft: black.periods,
    whiteByoLeft: white.periods,
    blackByoTimeMs: black.periodMs,
    whiteByoTimeMs: white.periodMs,
  }
}

/** A clock as it stands now. Whoever gets it goes on counting from there. */
export function currentClock(clock: WireClock | undefined, now: number): WireClock | undefined {
  if (!clock?.runningColor || !clock.lastTickAt) return clock
  const side = clock.runningColor === 'BLACK' ? 'black' : 'white'
  const before: ClockTime = {
    mainMs: clock[`${side}MainMs`],
    periods: clock[`${side}ByoLeft`],
    periodMs: clock[`${side}ByoTimeMs`],
  }
  const elapsed = now - Date.parse(clock.lastTickAt)
  // After an outage players have a moment to come back before it runs.
  if (elapsed < 0) return clock
  const left = timeAfter(before, elapsed, clock.byoPeriodMs) ?? { mainMs: 0, periods: 0, periodMs: 0 }
  return {
    ...clock,
    [`${side}MainMs`]: left.mainMs,
    [`${side}ByoLeft`]: left.periods,
    [`${side}ByoTimeMs`]: left.periodMs,
    lastTickAt: iso(now),
  }
}

export function scoreOf({ score }: Room) {
  return (
    score && {
      blackArea: score.black,
      whiteArea: score.white,
      result: score.result,
      deadStones: score.dead,
      proposedDeadStones: score.proposed,
      blackConfirmed: score.confirmed.includes('black'),
      whiteConfirmed: score.confirmed.includes('white'),
      proposedAt: iso(score.at),
    }
  )
}

export function presenceOf({ start, seats }: Room) {
  return {
    startPhase: start.phase,
    startRevision: start.revision,
    startsAt: isoOr(start.startsAt),
    readyDeadline: isoOr(start.readyUntil),
    players: seats.map(playerOf),
  }
}

function playerOf(seat: Seat) {
  return {
    userId: seat.playerId,
    seatColor: wireColor(seat.color),
    connectionState: seat.isOnline ? 'ONLINE' : 'OFFLINE_GRACE',
    connectionEpoch: seat.epoch,
    offlineSince: isoOr(seat.offlineSince),
    disconnectDeadline: isoOr(seat.offlineUntil),
    offlineBudgetUsedMs: seat.offlineMs,
  }
}

export function seatsOf({ seats }: Room) {
  return seats.map((seat) => ({
    ...playerOf(seat),
    displayName: seat.name,
    avatarUrl: seat.avatarUrl,
    goRank: seat.rank,
    homeRegionId: seat.home,
  }))
}

/** What may be asked now, and the last request. Each player is told who they are in it by `requesterUserId`. */
export function negotiationOf(room: Room) {
  const { negotiation, seats, moves, status } = room
  const isOpen = status === 'PLAYING' && moves.length > 0 && negotiation?.status !== 'PENDING'
  const idOf = (isRequester: boolean) =>
    seats.find((seat) => (seat.color === negotiation?.by) === isRequester)?.playerId ?? ''
  return {
    canDraw: isOpen,
    canUndo: isOpen,
    canScore: isOpen,
    pending: negotiation && {
      id: negotiation.id,
      kind: negotiation.kind,
      requesterUserId: idOf(true),
      responderUserId: idOf(false),
      requesterColor: wireColor(negotiation.by),
      baseGameVersion: negotiation.version,
      scoreResult: negotiation.scoreResult,
      expiresAt: iso(negotiation.expiresAt),
      status: negotiation.status,
      requestedByMe: false,
      canRespond: false,
    },
  }
}

/** What neither changes during a game nor depends on who asks. */
export function settingsOf(room: Room) {
  const [black, white] = [rankOf(room, 'black'), rankOf(room, 'white')]
  return {
    boardSize: room.size,
    rules: gameRulesWireName(room.rules),
    komi: room.komi,
    presentationKind: room.presentation ?? 'STANDARD',
    ratingEligible: isRated(room),
    startedAt: isoOr(room.startedAt),
    finishedAt: isoOr(room.end?.at),
    blackGoRank: black,
    whiteGoRank: white,
    matchRankDelta: rankGap(black, white),
    spectatorDelayMs: 0,
  }
}

/** How many ranks the second stands above the first. */
export function rankGap(from: string | null | undefined, to: string | null | undefined): number | undefined {
  const [low, high] = [rankIndex(from), rankIndex(to)]
  return low === undefined || high === undefined ? undefined : high - low
}

const rankOf = (room: Room, color: StoneColor) => room.seats.find((seat) => seat.color === color)?.rank

export const stonesAtStart = (room: Room) =>
  initialStones(room).map((stone) => ({ color: wireColor(stone.color), vertex: labelOf(room, stone) }))

/** The room as one of its players sees it. */
export function sessionOf(room: Room, playerId: string, now: number) {
  const { start, handicap } = room
  const state = stateOf(room)
  const own = seatOf(room, playerId)
  const opponent = room.seats.find((seat) => seat !== own)
  return {
    ...state,
    ...settingsOf(room),
    id: room.id,
    roomId: room.id,
    mode: room.mode,
    status: room.status,
    stateVersion: room.gameVersion + room.presenceVersion,
    gameVersion: room.gameVersion,
    presenceVersion: room.presenceVersion,
    nextToPlay: state.toPlay,
    lastEventSequence: room.sequence,
    positionEstimate: {
      allowed: room.estimate !== 'DISABLED',
      policy: room.estimate,
      revision: 'position-estimate-policy-v1',
      reasonCode: room.estimate === 'DISABLED' ? 'ROOM_POLICY_DISABLED' : undefined,
    },
    ratingSettlements: room.end?.settlements ?? [],
    seats: seatsOf(room),
    position: {
      boardSize: room.size,
      stones: room.board.position
        .listPlacedStones()
        .map((stone) => ({ color: wireColor(stone.color), vertex: labelOf(room, stone) })),
      capturedBlack: state.capturedBlack,
      capturedWhite: state.capturedWhite,
      koPoint: state.koPoint,
      positionHash: state.positionHash,
    },
    clock: currentClock(state.clock, now),
    moves: room.moves.map((move, index) => moveOf(move, index + 1)),
    start: {
      phase: start.phase,
      revision: start.revision,
      readyDeadline: isoOr(start.readyUntil),
      startsAt: isoOr(start.startsAt),
      serverTime: iso(now),
      myReadyState: own?.readiness ?? 'NOT_JOINED',
      opponentReadyState: opponent?.readiness ?? 'NOT_JOINED',
      explicitReadyRequired: start.byHand,
    },
    setup: {
      kind: handicap > 0 ? 'FIXED_HANDICAP' : 'EVEN',
      handicap,
      initialStones: stonesAtStart(room),
      nextToPlay: wireColor(firstPlayer(room)),
      komi: room.komi,
      revision: '1',
    },
    researchCapability: { allowed: isOver(room), exportAllowed: isOver(room) },
    finalization: {
      phase: isOver(room) ? (room.end?.hasRecord ? 'FINALIZED' : 'VOIDED') : 'ACTIVE',
      recordId: state.recordId,
    },
  }
}
