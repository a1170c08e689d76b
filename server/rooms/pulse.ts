import { logFault } from '../log.ts'
import type { Region } from '../region.ts'
import { afterOutage } from './game/time.ts'
import { steadyNow } from './steady-now.ts'
import type { Rooms } from './store.ts'

const beatMs = 1000
/** Without a beat for longer than this nobody could play. */
const outageMs = 4000
/** So long players have to come back before their clocks run again. */
const returnMs = 5000

/**
 * Beats in the database while a region's players can be served. After a silence, whether the server stood still, its
 * database, or the way between them, all clocks go on from where they stood then.
 */
export class Pulse {
  private beatenAt = Number.NEGATIVE_INFINITY
  private timer?: NodeJS.Timeout
  private isOver = false

  constructor(
    private readonly region: Region,
    private readonly rooms: Pick<Rooms, 'changeFirst'>,
  ) {}

  async start(): Promise<void> {
    await this.makeGood()
    await this.beat()
  }

  stop(): void {
    this.isOver = true
    clearTimeout(this.timer)
  }

  /** Whether this process may have missed an outage: until that is made good, no time may pass in rooms. */
  get hasStopped(): boolean {
    return performance.now() - this.beatenAt > outageMs
  }

  /**
   * Stops all clocks at the last beat, if no process of the region has beaten since. Processes that come back together
   * wait here for the first: they would end the games that it has not come to yet.
   */
  async makeGood(): Promise<void> {
    const { database } = this.region
    await database.transaction(async () => {
      await database.hold(`${database.schema}:outage`)
      const [pulse] = await database.query<{ silent_ms: number }>(
        'select (extract(epoch from clock_timestamp() - beat_at) * 1000)::bigint as silent_ms from room_pulse',
      )
      const silentMs = pulse?.silent_ms ?? 0
      if (silentMs > outageMs) await this.stopTheClocks(silentMs)
      await database.query(
        `insert into room_pulse (beat_at) values (clock_timestamp())
         on conflict (only_one) do update set beat_at = excluded.beat_at`,
      )
    }, true)
  }

  private async beat(): Promise<void> {
    try {
      const start = performance.now()
      // A beat that was held up must not hide the silence before it.
      const beaten = await this.region.database.query(
        `update room_pulse set beat_at = clock_timestamp()
         where beat_at > clock_timestamp() - make_interval(secs => $1) returning 1`,
        [outageMs / 1000],
      )
      if (beaten.length > 0) this.beatenAt = start
      else await this.makeGood()
    } catch {
      // The next one tells.
    }
    if (!this.isOver) this.timer = setTimeout(() => void this.beat(), beatMs)
  }

  private async stopTheClocks(silentMs: number): Promise<void> {
    const { database } = this.region
    const since = steadyNow() - silentMs
    await database.query('update room_seats set last_seen_at = now() where is_open and last_seen_at is not null')
    const open = await database.query<{ id: string }>('select id from rooms where due_at is not null')
    for (const { id } of open) {
      try {
        await this.rooms.changeFirst(id, (room, now) => afterOutage(room, now + returnMs - since, now))
      } catch (error) {
        logFault(`Making good an outage in the room ${id}`, error)
      }
    }
  }
}
