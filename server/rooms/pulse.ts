import { pause } from '#core/alarm.ts'
import { ulid } from '#core/ids.ts'
import { logFault } from '../log.ts'
import type { Region } from '../region.ts'
import { flagFallsAt } from './game/clock.ts'
import type { Room } from './game/room.ts'
import { afterOutage, afterSilence } from './game/time.ts'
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
/** A process that has not beaten for so long stands still, or is gone. */
const lateMs = 600
/** So long the clocks of its players stand still for the others. Then they run on. */
const patienceMs = 60_000

const date = 'extract(epoch from clock_timestamp()) * 1000'
const isAlive = `beat_at between clock_timestamp() - interval '${silenceMs} ms' and clock_timestamp()`
const time = `(${date} + lead_ms)::float8 as time`
/**
 * A process that stood still has something to make good first, however lively the others are. No disk has to keep each
 * beat at once: so many would wear out that of a small machine.
 */
const beatText = `with own as (
    update room_processes set beat_at = clock_timestamp() where id = $1 and ${isAlive} returning id
  ) update room_pulse set beat_at = clock_timestamp() where ${isAlive} and exists (select from own)
    and set_config('synchronous_commit', 'off', true) = 'off' returning ${time}`
const listenText = `select ${time} from room_pulse where ${isAlive}`
const lastBeat = '(extract(epoch from room_processes.beat_at) * 1000 + lead_ms)::float8 as last'

/**
 * Beats in the database while a region's players can be served, and keeps its time, which is that of the database when the
 * first process starts. After a silence all clocks go on from where they stood then, whether the server stood still, its
 * database, or the way between them. When a machine slept or its date was set it looks the same. Where only one of several
 * processes stood still, the clocks of the players whom it serves do so.
 */
export class Pulse {
  private readonly id = ulid()
  private beatenAt = Number.NEGATIVE_INFINITY
  private givingBack?: Promise<void>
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

  /** No time passes for those who could not be served, before anything else happens. */
  async makeGood(): Promise<void> {
    if (!(await this.hear(listenText))) await this.endOutage()
    this.givingBack ??= this.giveBack().finally(() => {
      this.givingBack = undefined
    })
    await this.givingBack
    await this.beatOnce()
  }

  /**
   * When nobody is alive, all clocks stop at the last beat. Processes that come back together wait here for the first: they
   * would end the games that it has not come to yet.
   */
  private async endOutage(): Promise<void> {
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
      // Nothing is left to make good for those that stood still together with all others.
      await database.query(
        `update room_processes set beat_at = clock_timestamp()
         where beat_at > (select beat_at from room_pulse) - interval '${silenceMs} ms'`,
      )
      await database.query(
        `insert into room_pulse (beat_at, lead_ms) values (clock_timestamp(), $1)
         on conflict (only_one) do update set beat_at = excluded.beat_at, lead_ms = excluded.lead_ms`,
        [lead],
      )
    }, true)
    await this.hear(listenText)
  }

  /** Gives the players whom this process serves the time back for which it alone stood still. */
  private async giveBack(): Promise<void> {
    const { database } = this.region
    const served = await database.query<{ room_id: string; player_id: string; last: number }>(
      `select room_id, player_id, ${lastBeat} from room_processes join room_seats on process_id = id, room_pulse
       where id = $1 and is_open and room_processes.beat_at < clock_timestamp() - interval '${silenceMs} ms'`,
      [this.id],
    )
    for (const { room_id: roomId, player_id: playerId, last } of served) {
      try {
        await this.forgive(roomId, playerId, last)
      } catch (error) {
        logFault(`Making good a silence in the room ${roomId}`, error)
      }
    }
    await database.query(
      `insert into room_processes (id, beat_at) values ($1, clock_timestamp())
       on conflict (id) do update set beat_at = excluded.beat_at`,
      [this.id],
    )
  }

  private async forgive(roomId: string, playerId: string, since: number, latest = Infinity): Promise<void> {
    await this.rooms.changeFirst(roomId, (room, now) => {
      const waitMs = now - since < outageMs ? 0 : returnMs
      const until = Math.round(Math.min(now + waitMs, latest))
      return afterSilence(room, playerId, { since: Math.round(since), until }, now)
    })
  }

  /** From now on this process serves the player, who may come from one that fell silent. */
  async serve(roomId: string, playerId: string): Promise<void> {
    const before = await this.servedElsewhere(roomId, playerId)
    if (!before) return
    if (before.is_silent) await this.forgive(roomId, playerId, before.last, before.last + patienceMs)
    await this.region.database.query('update room_seats set process_id = $3 where room_id = $1 and player_id = $2', [
      roomId,
      playerId,
      this.id,
    ])
  }

  /** Whether a player's time seems to be up because the process that serves them is silent. */
  async holdsUp(room: Room, now: number): Promise<boolean> {
    const { seats, running } = room
    const player = seats.find(({ color }) => color === running?.color)
    if (!player || !running || flagFallsAt(room)! > now) return false
    const served = await this.servedElsewhere(room.id, player.playerId)
    if (!served?.is_silent) return false
    const stoodStillMs = Math.min(now, served.last + patienceMs) - Math.max(served.last, running.since)
    return flagFallsAt(room)! + stoodStillMs > now
  }

  /** How the other process does that serves a player, if one does. */
  private async servedElsewhere(roomId: string, playerId: string) {
    const [found] = await this.region.database.query<{ last: number; is_silent: boolean | null }>(
      `select ${lastBeat}, clock_timestamp() - room_processes.beat_at > interval '${lateMs} ms' as is_silent
       from room_seats left join room_processes on id = process_id, room_pulse
       where room_id = $1 and player_id = $2 and process_id is distinct from $3`,
      [roomId, playerId, this.id],
    )
    return found
  }

  /** Whether somebody has beaten lately; then the time is theirs. */
  private async hear(text: string, values: readonly unknown[] = []): Promise<boolean> {
    const { region } = this
    const asked = performance.now()
    const [alive] = await region.database.query<{ time: number }>(text, values)
    if (!alive) return false
    // It was read somewhere between question and answer. What fits in there is right already.
    const [earliest, latest] = [asked, performance.now()].map((count) => regionTime(region, count)) as [number, number]
    if (!this.hasTime || alive.time > latest) this.take(alive.time)
    else if (alive.time < earliest) this.take(alive.time + latest - earliest)
    return true
  }

  private async beatOnce(): Promise<boolean> {
    const asked = performance.now()
    if (!(await this.hear(beatText, [this.id]))) return false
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
      if (!(await this.beatOnce())) await this.makeGood()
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
