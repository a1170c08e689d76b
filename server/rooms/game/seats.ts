import { defaultKomiFor, type GameRule } from '#core/go/rules.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { tell } from './event.ts'
import {
  boardAfter,
  firstPlayer,
  isOver,
  ownSeat,
  type Room,
  refused,
  requireNotOver,
  type Seat,
  type Sitter,
  type Start,
  type TimeControl,
  withSeat,
} from './room.ts'

/** How long a player may be away, all absences of one game counted alone. */
const awayMs = 180_000
const countdownMs = 3000
/**
 * Who has just been matched is there at once. Who asked to play again may have laid the phone down, for as long as an offer lives; a
 * friend who is to say "Ready" may still be on the way, or both have agreed on a time.
 */
const readyMs = { RANKED: 15_000, CASUAL: 60_000 } as const
const readyByHandMs = 1_800_000
const mostReplaced = 5

export interface RoomSetting {
  readonly id: string
  readonly mode: Room['mode']
  readonly size: number
  readonly rules: GameRule
  readonly handicap?: number
  readonly estimate: Room['estimate']
  readonly presentation?: Room['presentation']
  readonly time: TimeControl
  /** Whether players say by hand that they are ready. */
  readonly byHand: boolean
}

const handicapKomi = 0.5

export function openRoom(setting: RoomSetting, seats: Partial<Record<StoneColor, Sitter>>, now: number): Room {
  const { handicap = 0, time, byHand, ...rest } = setting
  const side = { mainMs: time.mainMs, periods: time.periods, periodMs: time.periodMs }
  const taken = (['black', 'white'] as const).flatMap((color) => (seats[color] ? [seatFor(seats[color], color)] : []))
  const bare = {
    ...rest,
    handicap,
    time,
    komi: handicap > 0 ? handicapKomi : defaultKomiFor(setting.rules),
    createdAt: now,
    seats: taken,
    status: 'WAITING',
    gameVersion: 0,
    presenceVersion: 0,
    turn: 1,
    sequence: 0,
    start:
      taken.length === 2
        ? preparing(setting.mode, byHand, 1, now)
        : { phase: 'WAITING_FOR_PLAYERS', revision: 1, byHand },
    moves: [],
    clocks: { black: side, white: side },
    news: [],
  } as const satisfies Omit<Room, 'board'>
  return tell({ ...bare, board: boardAfter(bare, []) }, 'ROOM_CREATED', now, { changed: ['game', 'presence'] })
}

function seatFor(sitter: Sitter, color: StoneColor): Seat {
  const readiness = sitter.isHouse ? 'AUTO_READY' : 'NOT_JOINED'
  return { ...sitter, color, readiness, isOnline: true, epoch: 0, replaced: [], offlineMs: 0 }
}

export const preparing = (mode: Room['mode'], byHand: boolean, revision: number, now: number): Start => ({
  phase: 'PREPARING',
  revision,
  byHand,
  readyUntil: now + (byHand ? readyByHandMs : readyMs[mode]),
})

export function sitDown(room: Room, sitter: Sitter, now: number): Room {
  if (room.seats.some((seat) => seat.playerId === sitter.playerId)) return room
  requireNotOver(room)
  const [first, second] = room.seats
  if (!first || second || room.status !== 'WAITING') throw refused('ROOM_FULL', 'There is no free seat')
  const color = opponentOf(first.color)
  const seats = [...room.seats, seatFor(sitter, color)].map((seat) =>
    seat.isHouse
      ? seat
      : ({ ...seat, readiness: seat.readiness === 'NOT_JOINED' ? seat.readiness : 'LOADING' } as const),
  )
  const start = preparing(room.mode, room.start.byHand, room.start.revision + 1, now)
  return tell({ ...room, seats, start }, 'PLAYER_JOINED', now, { changed: ['presence'] })
}

interface Readiness {
  readonly playerId: string
  readonly revision: number
  /** What the player said; undefined when only the app has loaded what it needs. */
  readonly byHand?: boolean
}

export function setReadiness(room: Room, { playerId, revision, byHand }: Readiness, now: number): Room {
  const { color, readiness: before } = ownSeat(room, playerId)
  const { start } = room
  if (revision !== start.revision) throw refused('STALE_START_REVISION', 'The start has begun anew')
  if (start.phase === 'STARTED' || start.phase === 'CANCELLED') return room
  const loaded = start.byHand ? (before === 'READY' ? before : 'LOADING') : 'AUTO_READY'
  const readiness = byHand === undefined ? loaded : byHand ? 'READY' : 'LOADING'
  if (readiness === before) return room
  const changed = withSeat(room, color, { readiness })
  const isReady = changed.seats.length === 2 && changed.seats.every((seat) => /READY$/.test(seat.readiness))
  if (isReady && start.phase === 'PREPARING') {
    const counting: Start = { ...start, phase: 'COUNTDOWN', readyUntil: undefined, startsAt: now + countdownMs }
    return tell({ ...changed, start: counting }, 'START_COUNTDOWN', now, { changed: ['presence'] })
  }
  if (!isReady && start.phase === 'COUNTDOWN') {
    const again = preparing(room.mode, start.byHand, start.revision, now)
    return tell({ ...changed, start: again }, 'START_REVOKED', now, { changed: ['presence'] })
  }
  return tell(changed, 'MATCH_CONFIRMED', now, { changed: ['presence'] })
}

export function startGame(room: Room, now: number): Room {
  const { start } = room
  const started: Room = {
    ...room,
    status: 'PLAYING',
    start: { phase: 'STARTED', revision: start.revision, byHand: start.byHand, startsAt: start.startsAt },
    startedAt: now,
    // Whoever was ready first may be elsewhere in the app, and is called now: their absence begins anew.
    seats: room.seats.map((seat) => (seat.isOnline ? seat : { ...seat, ...present(seat, now) })),
    running: { color: firstPlayer(room), since: now },
  }
  return tell(started, 'GAME_STARTED', now, { changed: ['game', 'presence'] })
}

export type ResumeStatus = 'RESUMED' | 'ALREADY_ONLINE' | 'READ_ONLY_FINISHED' | 'NOT_A_PLAYER' | 'SESSION_REPLACED'

export interface Resume {
  readonly playerId: string
  /** One run of the app, and the device it runs on. */
  readonly run: string
  readonly device?: string
  /** Whether the player just opened the room, and not the app by itself after a lost line. */
  readonly isOpening: boolean
}

/**
 * Gives the player's seat to a run of the app. Of two runs the one has it where the player opened the room last: where it
 * opens by itself, it takes the seat from no other device.
 */
export function takeSeat(room: Room, { playerId, run, device, isOpening }: Resume, now: number): [Room, ResumeStatus] {
  const seat = room.seats.find((other) => other.playerId === playerId)
  if (!seat) return [room, 'NOT_A_PLAYER']
  if (isOver(room)) return [room, 'READ_ONLY_FINISHED']
  const isSame = seat.run === run
  const isElsewhere = seat.isOnline && seat.run !== undefined && !isSame && !(device && device === seat.device)
  if (!isOpening && (isElsewhere || seat.replaced.includes(run))) return [room, 'SESSION_REPLACED']
  // An app that gets no answer asks again over another way.
  if (isSame && seat.isOnline) return [room, 'ALREADY_ONLINE']
  const replaced = [...seat.replaced, ...(seat.run && !isSame ? [seat.run] : [])].filter((other) => other !== run)
  const back = withSeat(room, seat.color, {
    run,
    device,
    replaced: replaced.slice(-mostReplaced),
    epoch: isSame ? seat.epoch : seat.epoch + 1,
    readiness: seat.readiness === 'NOT_JOINED' ? 'LOADING' : seat.readiness,
    ...present(seat, now),
  })
  return [tell(back, 'PRESENCE_CHANGED', now, { changed: ['presence'] }), 'RESUMED']
}

export const present = (seat: Seat, now: number) => ({
  isOnline: true,
  offlineSince: undefined,
  offlineUntil: undefined,
  offlineMs: seat.offlineMs + (seat.offlineSince ? now - seat.offlineSince : 0),
})

/** The app tells every ten seconds that it is there. */
export const heartbeatMs = 25_000

/** No heartbeat came for a while. Whoever plays all the same is there. */
export function markAway(room: Room, playerId: string, now: number): Room {
  const seat = ownSeat(room, playerId)
  const move = room.moves.findLast(({ color }) => color === seat.color)
  if (!seat.isOnline || isOver(room) || (move && now - move.at < heartbeatMs)) return room
  // A friend who is yet to come for the first move loses nothing by their absence.
  const offlineUntil = room.status === 'WAITING' ? undefined : now + awayMs
  const away = withSeat(room, seat.color, { isOnline: false, offlineSince: now, offlineUntil })
  return tell(away, 'PRESENCE_CHANGED', now, { changed: ['presence'] })
}

/** A player was heard of again, whose app had only been slow. */
export function markBack(room: Room, playerId: string, now: number): Room {
  const seat = ownSeat(room, playerId)
  if (seat.isOnline || isOver(room)) return room
  const back = withSeat(room, seat.color, present(seat, now))
  return tell(back, 'PRESENCE_CHANGED', now, { changed: ['presence'] })
}
