import { opponentOf } from '#core/go/stone.ts'
import { flagFallsAt } from './clock.ts'
import { tell } from './event.ts'
import { abort, finish, lapsed } from './finish.ts'
import { isOver, ownSeat, type Room } from './room.ts'
import { countForGood, countWithout, isDone, proposeScore, settleScore } from './scoring.ts'
import { preparing, startGame } from './seats.ts'

/** How long the engine may take to find the dead stones, and the players to agree on them. */
const proposalMs = 10_000
const agreementMs = 300_000
/** Every mark gives time for an answer, but who is losing can't mark stones for ever. */
const longestCountMs = 600_000
/** An invitation that nobody follows. */
const waitingMs = 6 * 3_600_000

interface Due {
  readonly at: number | undefined
  readonly happens: (room: Room, now: number) => Room
}

/** All that happens in a room by itself. */
function dues(room: Room): Due[] {
  const { start, status, score, negotiation, running } = room
  if (isOver(room)) return []
  if (status === 'WAITING') {
    return [
      { at: start.startsAt, happens: startGame },
      { at: start.readyUntil, happens: endPreparing },
      {
        at: start.phase === 'WAITING_FOR_PLAYERS' ? room.createdAt + waitingMs : undefined,
        happens: (waiting, now) => abort(waiting, 'SESSION_EXPIRED', now),
      },
    ]
  }
  return [
    {
      at: flagFallsAt(room),
      happens: (late, now) =>
        running && isDone(late, running.color)
          ? countWithout(late, running.color, now)
          : finish(late, 'CLOCK_TIMEOUT', now, { winner: running && opponentOf(running.color) }),
    },
    // What is to be counted waits for its dead stones.
    { at: status === 'SCORING' && !score ? undefined : absenceEndsAt(room), happens: endByAbsence },
    {
      at: negotiation?.status === 'PENDING' ? negotiation.expiresAt : undefined,
      happens: (asked, now) =>
        tell({ ...asked, negotiation: lapsed(asked.negotiation) }, 'NEGOTIATION_CHANGED', now, {
          changed: ['negotiation'],
        }),
    },
    ...(status === 'SCORING'
      ? [
          score
            ? {
                at: room.isFinalCount
                  ? score.at
                  : Math.min(score.at + agreementMs, (room.scoringSince ?? score.at) + longestCountMs),
                happens: settleScore,
              }
            : {
                at: (room.scoringSince ?? 0) + (room.isFinalCount ? agreementMs : proposalMs),
                happens: (scoring: Room, now: number) => proposeScore(scoring, [], now),
              },
        ]
      : []),
  ]
}

/** Friends who both sit at the board begin when they like. */
function endPreparing(room: Room, now: number): Room {
  const { mode, start, seats } = room
  if (!start.byHand || !seats.every(({ isOnline }) => isOnline)) return abort(room, 'WAITING_TIMEOUT', now)
  const longer = { ...room, start: preparing(mode, start.byHand, start.revision, now) }
  return tell(longer, 'PRESENCE_CHANGED', now, { changed: ['presence'] })
}

/** When somebody has been away for too long. While both are, the game waits for the one who can still come back and win. */
function absenceEndsAt({ seats }: Room): number | undefined {
  const ends = seats.flatMap(({ offlineUntil }) => offlineUntil ?? [])
  return ends.length === seats.length ? Math.max(...ends) : ends[0]
}

/** Who leaves while the stones are counted has played the game to its end: it is counted. */
function endByAbsence(room: Room, now: number): Room {
  if (room.status === 'SCORING') return settleScore(room, now)
  const done = room.seats.find(({ isOnline, color }) => !isOnline && isDone(room, color))
  if (done) return countWithout(room, done.color, now)
  const [present, another] = room.seats.filter((seat) => seat.isOnline)
  if (present && !another) return finish(room, 'DISCONNECT_FORFEIT', now, { winner: present.color })
  // A game that had been counted once doesn't vanish.
  return room.resumedAt === undefined ? abort(room, 'MUTUAL_DISCONNECT', now) : countForGood(room, now)
}

/** When something will next happen in the room by itself. */
export function nextDue(room: Room): number | undefined {
  const times = dues(room).flatMap(({ at }) => at ?? [])
  return times.length > 0 ? Math.min(...times) : undefined
}

/** The room after all that time has brought. */
export function atTime(room: Room, now: number): Room {
  let current = room
  for (;;) {
    const [next] = dues(current)
      .flatMap((due) => (due.at !== undefined && due.at <= now ? [{ ...due, at: due.at }] : []))
      .sort((a, b) => a.at - b.at)
    if (!next) return current
    current = next.happens(current, now)
  }
}

/** The room when nothing could happen in it for a while: whatever was to come comes so much later. */
export function afterOutage(room: Room, lostMs: number, now: number): Room {
  if (isOver(room)) return room
  const later = (time: number | undefined) => (time === undefined ? undefined : time + lostMs)
  const { start, running, negotiation, score } = room
  const delayed: Room = {
    ...room,
    start: { ...start, readyUntil: later(start.readyUntil), startsAt: later(start.startsAt) },
    running: running && { ...running, since: running.since + lostMs },
    negotiation: negotiation && { ...negotiation, expiresAt: negotiation.expiresAt + lostMs },
    score: score && { ...score, at: score.at + lostMs },
    scoringSince: later(room.scoringSince),
    seats: room.seats.map((seat) => ({ ...seat, offlineUntil: later(seat.offlineUntil) })),
  }
  return tell(delayed, 'PRESENCE_CHANGED', now, { changed: ['game', 'presence', 'negotiation'] })
}

/** The room when one player could not be heard for a while: their clock stood still. */
export function afterSilence(
  room: Room,
  playerId: string,
  { since, until }: { readonly since: number; readonly until: number },
  now: number,
): Room {
  const { running } = room
  if (!running || running.color !== ownSeat(room, playerId).color) return room
  const goesOn = until - Math.max(since - running.since, 0)
  if (goesOn <= running.since) return room
  return tell({ ...room, running: { ...running, since: goesOn } }, 'PRESENCE_CHANGED', now, { changed: ['game'] })
}
