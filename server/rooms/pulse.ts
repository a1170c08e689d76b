import { pause } from '#core/alarm.ts'
import { logFault } from '../log.ts'
import type { Region } from '../region.ts'
import { afterOutage } from './game/time.ts'
import { regionTime, setRegionTime, steadyNow } from './steady-now.ts'
import type { Rooms } from './store.ts'

const beatMs = 500
/** Without a beat for longer than this nobody could play. */
const silenceMs = 1000
/** A process of the version before beats only once a second. */
const slowestBeatMs = 1500
/** Until then players keep their lines, and wait. */
const outageMs = 4000
/** So long players have to come back before their clocks run again. */
const returnMs = 5000

const date = 'extract(epoch from clock_timestamp()) * 1000'
const isAlive = `beat_at between clock_timestamp() - interval '${silenceMs} ms' and clock_timestamp()`
const time = `(${date} + lead_ms)::float8 as time`
const beatText = `update room_pulse set beat_at = clock_timestamp() where ${isAlive} returning ${time}`
const listenText = `select ${time} from room_pulse where ${isAlive}`

/**
 * Beats in the database while a region's players can be served, and keeps its time, which is that of the database when the
 * first process starts. After a silence all clocks go on from where they stood then, whether the server stood still, its
 * database, or the way between them. When a machine slept or its date was set it looks the same.
 */
export class Pulse {
  private beatenAt = Number.NEGATIVE_INFINITY
  private hasTime = false
  /** The date of this machine less its steady count: they part when it sleeps. */
  private dateLead = 0
  private timer?: NodeJS.Timeout
  private isOver = false

  constructor(
    private readonly region: Region,
    private readonly rooms: Pick<Rooms, 'changeFirst'>,
  ) {}

  async start(): Promise<void> {
    if (!(await this.hearsOthers())) await this.makeGood()
    await this.beat()
  }

  stop(): void {
    this.isOver = true
    clearTimeout(this.timer)
  }

  /** Whether this process may have missed something: until that is made good, no time may pass in rooms. */
  get hasStopped(): boolean {
    const count = performance.now()
    return count - this.beatenAt > silenceMs || Math.abs(Date.now() - count - this.dateLead) > silenceMs
  }

  /** Whether another process is alive. The last beat of one that has just ended doesn't tell. */
  private async hearsOthers(): Promise<boolean> {
    for (let first: number | undefined; ; await pause(beatMs / 5)) {
      const [last] = await this.region.database.query<{ beat: number; silent_ms: number }>(
        `select extract(epoch from beat_at)::float8 as beat,
           (extract(epoch from clock_timestamp() - beat_at) * 1000)::float8 as silent_ms from room_pulse`,
      )
      if (!last || last.silent_ms < 0 || last.silent_ms > slowestBeatMs) return false
      first ??= last.beat
      if (last.beat !== first) return true
    }
  }

  /**
   * Takes the time from those who are alive. When nobody is, all clocks stop at the last beat. Processes that come back
   * together wait here for the first: they would end the games that it has not come to yet.
   */
  async makeGood(): Promise<void> {
    if (await this.hear(listenText)) return
    const { region } = this
    const { database } = region
    await database.transaction(async () => {
      await database.hold(`${database.schema}:outage`)
      if (await this.hear(listenText)) return
      const [pulse] = await database.query<{ date: number; silent_ms: number; last: number }>(
        `select date::float8, (date - beat)::float8 as silent_ms, (beat + lead_ms)::float8 as last
         from (select ${date} as date, extract(epoch from beat_at) * 1000 as beat, lead_ms from room_pulse) as pulse`,
      )
      let lead = 0
      if (pulse) {
        const { last, silent_ms: silentMs } = pulse
        const isShort = this.hasTime && silentMs > 0 && silentMs < outageMs
        const now = isShort ? last : this.hasTime ? Math.max(steadyNow(region), last) : pulse.date
        this.take(now)
        lead = now - pulse.date
        if (!isShort) await this.stopTheClocks(last)
      }
      await database.query(
        `insert into room_pulse (beat_at, lead_ms) values (clock_timestamp(), $1)
         on conflict (only_one) do update set beat_at = excluded.beat_at, lead_ms = excluded.lead_ms`,
        [lead],
      )
    }, true)
    await this.hear(listenText)
  }

  /** Whether somebody has beaten lately; then the time is theirs. */
  private async hear(text: string): Promise<boolean> {
    const { region } = this
    const asked = performance.now()
    const [alive] = await region.database.query<{ time: number }>(text)
    if (!alive) return false
    // It was read somewhere between question and answer. What fits in there is right already.
    const [earliest, latest] = [asked, performance.now()].map((count) => regionTime(region, count)) as [number, number]
    if (!this.hasTime || alive.time > latest) this.take(alive.time)
    else if (alive.time < earliest) this.take(alive.time + latest - earliest)
    this.beatenAt = asked
    this.dateLead = Date.now() - performance.now()
    return true
  }

  private take(time: number): void {
    setRegionTime(this.region, time)
    this.hasTime = true
  }

  private async beat(): Promise<void> {
    try {
      // A beat that was held up must not hide the silence before it.
      if (!(await this.hear(beatText))) await this.makeGood()
    } catch {
      // The next one tells.
    }
    if (!this.isOver) this.timer = setTimeout(() => void this.beat(), beatMs)
  }

  private async stopTheClocks(since: number): Promise<void> {
    const { database } = this.region
    const open = await database.query<{ id: string }>('select id from rooms where due_at is not null')
    for (const { id } of open) {
      try {
        await this.rooms.changeFirst(id, (room, now) => afterOutage(room, now + returnMs - Math.round(since), now))
      } catch (error) {
        logFault(`Making good an outage in the room ${id}`, error)
      }
    }
    // Rooms come before seats, as in any change of a room: otherwise the two might wait for each other.
    await database.query('update room_seats set last_seen_at = now() where is_open and last_seen_at is not null')
  }
}
