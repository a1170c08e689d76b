import { isAsked } from './negotiation.ts'
import { isOver, type Room, type Seat, toPlay } from './room.ts'

/** How long one of the server's own players looks at a count or a request before answering: each time another while. */
const lookMs = (at: number) => 1500 + (at % 3000)

export type HouseTask = 'move' | 'answer' | 'confirm'

interface DueTask {
  readonly seat: Seat
  readonly task: HouseTask
  readonly at: number
}

/** What the server's own players have to do in a room, the next thing first. */
export function houseTasks(room: Room): DueTask[] {
  if (isOver(room)) return []
  const { negotiation, running, score } = room
  return room.seats
    .filter((seat) => seat.isHouse)
    .flatMap((seat): DueTask[] => {
      // Who is asked for a move back doesn't play on over the question.
      if (negotiation && isAsked(room, seat.color)) {
        return [{ seat, task: 'answer', at: negotiation.askedAt + lookMs(negotiation.askedAt) }]
      }
      return [
        ...(score && !score.confirmed.includes(seat.color)
          ? [{ seat, task: 'confirm' as const, at: score.at + lookMs(score.at) }]
          : []),
        ...(running && toPlay(room) === seat.color ? [{ seat, task: 'move' as const, at: running.since }] : []),
      ]
    })
    .sort((a, b) => a.at - b.at)
}
