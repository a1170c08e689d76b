import { logFault } from '../log.ts'
import type { Region } from '../region.ts'
import { findOpponentsAnywhere } from './across/matches.ts'
import { roomsOf } from './all.ts'
import { houseTasks } from './game/house.ts'
import { isOver, type Room } from './game/room.ts'
import { proposeScore } from './game/scoring.ts'
import { heartbeatMs, markAway } from './game/seats.ts'
import { nextDue } from './game/time.ts'
import { act } from './house/act.ts'
import { judge } from './judge.ts'
import { callToFriend } from './new-games.ts'
import { steadyNow } from './steady-now.ts'

const tickMs = 500
const afterFaultMs = 5000
/** What comes sooner gets a timer of its own: a countdown should end when it says. */
const soonMs = 15_000
const slowTicks = 6

/**
 * Lets happen what happens by itself: clocks that run out, games that begin, players who stay away, the moves of the
 * server's own players. Every process of a region does it, for all of its rooms; whoever is first does the work.
 */
export class RoomKeeper {
  private readonly timers = new Map<string, NodeJS.Timeout>()
  private readonly stopWatching: () => void
  private timer?: NodeJS.Timeout
  private ticks = 0
  private isStopped = false
  private running: Promise<void> = Promise.resolve()

  private constructor(private readonly region: Region) {
    this.stopWatching = roomsOf(region).watch((room) => this.look(room))
  }

  static async start(region: Region): Promise<RoomKeeper> {
    const keeper = new RoomKeeper(region)
    await roomsOf(region).pulse.start()
    keeper.schedule()
    return keeper
  }

  async stop(): Promise<void> {
    this.isStopped = true
    this.stopWatching()
    roomsOf(this.region).pulse.stop()
    clearTimeout(this.timer)
    for (const timer of this.timers.values()) clearTimeout(timer)
    await this.running
  }

  private schedule(waitMs = tickMs): void {
    if (this.isStopped) return
    this.timer = setTimeout(() => {
      this.running = this.tick().then(
        () => this.schedule(),
        (error: unknown) => {
          if (!this.isStopped) logFault(`Keeping the rooms of ${this.region.id}`, error)
          this.schedule(afterFaultMs)
        },
      )
    }, waitMs)
  }

  private async tick(): Promise<void> {
    const { database } = this.region
    const rooms = await database.query<{ id: string; is_due: boolean; waits: boolean }>(
      `select id, coalesce(due_at <= $1, false) as is_due, coalesce(house_at <= $1, false) as waits
       from rooms where due_at <= $1 or house_at <= $1 limit 200`,
      [new Date(steadyNow(this.region))],
    )
    for (const { id, is_due: isDue, waits } of rooms) {
      if (isDue) {
        try {
          await this.catchUp(id)
        } catch (error) {
          // One broken room must not hold up all others.
          logFault(`Something due in the room ${id}`, error)
          await database.query(`update rooms set due_at = now() + interval '1 minute' where id = $1`, [id])
        }
      }
      if (waits) this.send(id)
    }
    await findOpponentsAnywhere(this.region)
    if (this.ticks++ % slowTicks === 0) await this.lookAround()
  }

  /** Anything that time has brought comes out of a change that changes nothing. */
  private async catchUp(id: string): Promise<void> {
    if (!this.isStopped) await roomsOf(this.region).change(id, (room) => room)
  }

  private send(id: string): void {
    if (this.isStopped) return
    act(this.region, id).catch((error: unknown) => logFault("A move of the server's player", error))
  }

  /** A room that this process has just changed. */
  private look(room: Room): void {
    clearTimeout(this.timers.get(room.id))
    this.timers.delete(room.id)
    if (this.isStopped || isOver(room)) return
    const due = nextDue(room)
    const [task] = houseTasks(room)
    const wait =
      Math.min(due ?? Number.POSITIVE_INFINITY, task?.at ?? Number.POSITIVE_INFINITY) - steadyNow(this.region)
    if (wait < soonMs) {
      const timer = setTimeout(() => {
        this.timers.delete(room.id)
        if (task && task.at <= steadyNow(this.region)) this.send(room.id)
        if (due && due <= steadyNow(this.region)) {
          this.catchUp(room.id).catch((error: unknown) => logFault('Something due in a room', error))
        }
      }, Math.max(wait, 0) + 1)
      this.timers.set(room.id, timer)
    }
    // The engine may have failed, or the process that had asked it.
    if (room.status === 'SCORING' && !room.score?.proposed.length) {
      this.findDeadStones(room).catch((error: unknown) => logFault('Looking for dead stones', error))
    }
  }

  private async findDeadStones(room: Room): Promise<void> {
    const judgement = await judge(this.region, room)
    if (!judgement || this.isStopped) return
    await roomsOf(this.region).change(room.id, (now, at) =>
      now.turn === room.turn ? proposeScore(now, judgement.deadStones, at) : now,
    )
  }

  private async lookAround(): Promise<void> {
    const { database } = this.region
    const away = await database.query<{ room_id: string; player_id: string }>(
      `select room_id, player_id from room_seats
       where is_open and is_online and not is_house and last_seen_at < now() - make_interval(secs => $1)`,
      [heartbeatMs / 1000],
    )
    for (const { room_id: id, player_id: playerId } of away) {
      try {
        const room = await roomsOf(this.region).change(id, (before, now) => markAway(before, playerId, now))
        await callToFriend(this.region, room, playerId)
      } catch (error) {
        logFault(`Missing a player in the room ${id}`, error)
        await database.query(`update room_seats set last_seen_at = now() + interval '1 minute' where room_id = $1`, [
          id,
        ])
      }
    }
  }
}
