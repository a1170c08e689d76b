import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { pressClock } from './clock.ts'
import { tell } from './event.ts'
import { finish } from './finish.ts'
import { boardAfter, type Negotiation, ownSeat, type Room, refused, requireStatus } from './room.ts'

const answerMs = 60_000

const notAllowed = (message: string) => refused('NEGOTIATION_NOT_ALLOWED', message)

export interface Request {
  readonly id: string
  readonly playerId: string
  readonly kind: Negotiation['kind']
  /** The game's version that the player saw. */
  readonly version: number
  /** What a count of this very position gave, to end the game with. */
  readonly scoreResult?: string
}

export function requestNegotiation(room: Room, request: Request, now: number): Room {
  const { color } = ownSeat(room, request.playerId)
  if (room.negotiation?.id === request.id) return room
  requireStatus(room, 'PLAYING')
  if (request.version !== room.gameVersion) throw refused('STALE_GAME_VERSION', 'The position has changed')
  if (room.negotiation?.status === 'PENDING') throw notAllowed('Another request waits for its answer')
  const { id, kind, scoreResult } = request
  if (kind === 'UNDO' && movesToTakeBack(room, color) === undefined) throw notAllowed('There is no move to take back')
  const negotiation: Negotiation = {
    id,
    kind,
    by: color,
    scoreResult,
    version: room.gameVersion,
    askedAt: now,
    expiresAt: now + answerMs,
    status: 'PENDING',
  }
  return tell({ ...room, negotiation }, 'NEGOTIATION_CHANGED', now, { changed: ['negotiation'] })
}

export function answerNegotiation(
  room: Room,
  { playerId, id, accept }: { playerId: string; id: string; accept: boolean },
  now: number,
): Room {
  const { color } = ownSeat(room, playerId)
  const { negotiation } = room
  if (negotiation?.id !== id || negotiation.by === color) throw notAllowed('Nothing like this was asked of you')
  if (negotiation.status !== 'PENDING') return room
  const answered: Room = { ...room, negotiation: { ...negotiation, status: accept ? 'ACCEPTED' : 'DECLINED' } }
  if (!accept) return tell(answered, 'NEGOTIATION_CHANGED', now, { changed: ['negotiation'] })
  if (negotiation.kind === 'DRAW') return finish(answered, 'DRAW_AGREED', now)
  if (negotiation.kind === 'UNDO') return takeBack(answered, negotiation.by, now)
  return finish(answered, 'SCORE_CONFIRMED', now, readScoreResult(negotiation.scoreResult))
}

/** The player's last move, and the reply if there was one. */
function movesToTakeBack({ moves }: Room, color: StoneColor): number | undefined {
  const own = moves.findLastIndex((move) => move.color === color)
  return own < 0 ? undefined : moves.length - own
}

/** Time that was spent stays spent. Who allowed it begins the next turn as after a move of their own. */
export function takeBack(room: Room, color: StoneColor, now: number): Room {
  const moves = room.moves.slice(0, room.moves.length - (movesToTakeBack(room, color) ?? 0))
  const clock = room.running?.color === color ? {} : pressClock(room, now)
  const back: Room = {
    ...room,
    ...clock,
    moves,
    board: boardAfter(room, moves),
    turn: room.turn + 1,
    resumedAt: room.resumedAt && Math.min(room.resumedAt, moves.length),
  }
  return tell(back, 'UNDO_APPLIED', now, { changed: ['game', 'negotiation'] })
}

function readScoreResult(result = '0') {
  const [, letter, margin] = /^([BW])\+([\d.]+)$/.exec(result) ?? []
  const winner = letter ? (letter === 'B' ? 'black' : 'white') : undefined
  return { winner, margin: Number(margin ?? 0) } as const
}

export const isAsked = (room: Room, color: StoneColor) =>
  room.negotiation?.status === 'PENDING' && room.negotiation.by === opponentOf(color)
