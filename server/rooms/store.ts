import { isDuplicate } from '../database/database.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import type { RoomEvent } from './game/event.ts'
import { houseTasks } from './game/house.ts'
import { boardAfter, isOver, type Room, refused, type Seat } from './game/room.ts'
import { atTime, nextDue } from './game/time.ts'
import { Pulse } from './pulse.ts'
import { steadyNow } from './steady-now.ts'

/** An action makes a new room, gives back the same one when there is nothing to do, or throws a refusal. */
export type Action = (room: Room, now: number) => Room

/** What else must be done in the transaction that ends a game. It may add to the room what came of it. */
type AtEnd = (region: Region, room: Room) => Promise<Room>

const mostKept = 1000
const mostRecentEvents = 8

export const roomTopic = (roomId: string) => `room:${roomId}`

/**
 * The rooms of a region. They belong to no process: every change names the state that it was made from, and is made
 * again when somebody else was faster. What this process remembers only saves reading.
 */
export class Rooms {
  private readonly known = new Map<string, Room>()
  private readonly recent = new Map<string, readonly RoomEvent[]>()
  private readonly watchers = new Set<(room: Room) => void>()
  readonly pulse: Pulse

  constructor(
    private readonly region: Region,
    private readonly atEnd: AtEnd,
  ) {
    this.pulse = new Pulse(region, this)
  }

  /** Hears of every room that this process changed, once the change is kept. */
  watch(watcher: (room: Room) => void): () => void {
    this.watchers.add(watcher)
    return () => this.watchers.delete(watcher)
  }

  /** The room as it is now. */
  async find(id: string): Promise<Room | undefined> {
    const known = this.known.get(id)
    const [row] = await this.region.database.query<{ state: string | null }>(
      'select case when sequence <> $2 then state end as state from rooms where id = $1 and host is null',
      [id, known?.sequence ?? -1],
    )
    if (!row) return undefined
    return row.state === null ? known : this.remember(read(row.state))
  }

  async get(id: string): Promise<Room> {
    const room = await this.find(id)
    if (!room) throw new Refusal('ROOM_NOT_FOUND', 'There is no such room', { httpStatus: 404 })
    return room
  }

  /** Does something to the room as it is now, after all that time has brought. */
  change(id: string, action: Action): Promise<Room> {
    return this.attempt(id, action, atTime)
  }

  /** Does something before time brings anything. */
  changeFirst(id: string, action: Action): Promise<Room> {
    return this.attempt(id, action, (room) => room)
  }

  private async attempt(id: string, action: Action, bringUpToDate: Action): Promise<Room> {
    let room = this.known.get(id)
    for (let isFresh = false; ; ) {
      if (!room) {
        room = await this.get(id)
        isFresh = true
      }
      if (bringUpToDate === atTime && this.pulse.hasStopped) {
        await this.pulse.makeGood()
        room = await this.get(id)
        isFresh = true
      }
      const now = steadyNow(this.region)
      let next = bringUpToDate(room, now)
      if (next !== room && (await this.pulse.holdsUp(room, now))) next = room
      if (next === room) {
        try {
          next = action(room, now)
        } catch (error) {
          // It may be wrong: another process may know better.
          if (isFresh || !(error instanceof Refusal)) throw error
          room = undefined
          continue
        }
        if (next === room && isFresh) return room
        const changed = next === room ? undefined : await this.keep(room, next)
        if (changed) return changed
        room = undefined
      } else room = await this.keep(room, next)
    }
  }

  /** Opens a room with all who sit in it already. */
  async open(room: Room): Promise<Room> {
    const { database } = this.region
    await this.allOrNothing(async () => {
      await database.query(
        `insert into rooms (id, state, sequence, game_version, presence_version, due_at, house_at)
         values ($1, $2, $3, $4, $5, $6, $7)`,
        [room.id, write(room), room.sequence, room.gameVersion, room.presenceVersion, ...duesOf(room)],
      )
      await this.keepSeats(undefined, room)
      for (const event of room.news) {
        await database.query('insert into room_events (room_id, sequence, event) values ($1, $2, $3)', [
          room.id,
          event.sequence,
          JSON.stringify(event),
        ])
      }
    })
    return this.settle(room)
  }

  /**
   * All events after this one, or nothing where some are gone or there are too many. Who knows the number of the newest
   * may get them without a way to the database: this process remembers its own, but not those of others.
   */
  async eventsAfter(
    id: string,
    after: number,
    newest?: number,
    most?: number,
  ): Promise<readonly RoomEvent[] | undefined> {
    const recent = this.recent.get(id)?.filter(({ sequence }) => sequence > after) ?? []
    const isWhole = recent.every(({ sequence }, index) => sequence === after + 1 + index)
    if (newest !== undefined && isWhole && after + recent.length >= newest) return recent
    const rows = await this.region.database.query<{ event: string }>(
      'select event from room_events where room_id = $1 and sequence > $2 order by sequence limit $3',
      [id, after, most && most + 1],
    )
    if (most && rows.length > most) return undefined
    const events = rows.map(({ event }) => JSON.parse(event) as RoomEvent)
    return events.length > 0 && events[0]?.sequence !== after + 1 ? undefined : events
  }

  /** What a command did when it first arrived. */
  async eventOf(id: string, commandId: string): Promise<RoomEvent | undefined> {
    const known = this.recent.get(id)?.find((event) => event.clientCommandId === commandId)
    if (known) return known
    const [row] = await this.region.database.query<{ event: string }>(
      'select event from room_events where room_id = $1 and command_id = $2 order by sequence limit 1',
      [id, commandId],
    )
    return row && (JSON.parse(row.event) as RoomEvent)
  }

  /**
   * Takes the name and the picture of somebody who leaves for good out of their games. The log tells nothing of it:
   * whoever looks at one of them gets the whole room anew.
   */
  async forget(playerId: string, home: Region): Promise<void> {
    const { database, events } = this.region
    // The seats of who has moved to another region are gone here, and their records have moved with them.
    const changed = await database.query<{ id: string; sequence: number }>(
      `update rooms set sequence = sequence + 1, state = regexp_replace(
         regexp_replace(state, $2, '\\1null\\2null'), '("sequence":)\\d+', '\\1' || sequence + 1)
       where host is null and id in (
         select room_id from room_seats where player_id = $1
         union select id from ${home.database.schema}.game_records where player_id = $1 and source = 'ROOM')
       returning id, sequence`,
      [playerId, `("playerId":"${playerId}","name":)${jsonText}(,"avatarUrl":)${jsonText}`],
    )
    const notices = changed.map(({ id, sequence }) => events.parcel(roomTopic(id), { sequence }))
    await database.query(
      'select pg_notify(channel, notice) from unnest($1::text[], $2::text[]) as told(channel, notice)',
      [notices.map(([channel]) => channel), notices.map(([, notice]) => notice)],
    )
  }

  /** Writes the change down, then tells of it. Nothing when somebody else changed the room first. */
  private async keep(before: Room, after: Room): Promise<Room | undefined> {
    const hasEnded = isOver(after) && !isOver(before)
    if (!hasEnded && after.seats === before.seats && after.status === before.status) {
      return (await this.write(before, after)) ? this.settle(after) : undefined
    }
    const kept = await this.allOrNothing(async () => {
      // First of all, so that whoever was slower waits here and then gives up.
      if (!(await this.write(before, after))) return undefined
      await this.keepSeats(before, after)
      if (!hasEnded) return after
      const concluded = await this.atEnd(this.region, after)
      await this.region.database.query('update rooms set state = $2 where id = $1', [after.id, write(concluded)])
      return concluded
    })
    return kept && this.settle(kept)
  }

  private async allOrNothing<T>(work: () => Promise<T>): Promise<T> {
    try {
      return await this.region.database.transaction(work)
    } catch (error) {
      throw isDuplicate(error, 'room_seats_one_game')
        ? refused('ACTIVE_GAME_EXISTS', 'Finish your other game first')
        : error
    }
  }

  /** One statement, so that a move costs one way to the database. */
  private async write(before: Room, after: Room): Promise<boolean> {
    const { id, sequence, news } = after
    const [channel, notice] = this.region.events.parcel(roomTopic(id), { sequence })
    const kept = await this.region.database.query(
      `with kept as (
         update rooms set state = $2, sequence = $3, game_version = $4, presence_version = $5,
           due_at = $6, house_at = $7, closed_at = case when $8 then coalesce(closed_at, now()) end,
           played_at = case when game_version = $4 then played_at else now() end
         where id = $1 and sequence = $9 returning id
       ), told as (
         insert into room_events (room_id, sequence, command_id, event)
         select id, news.* from kept, unnest($10::integer[], $11::text[], $12::text[]) as news
       )
       select pg_notify($13, $14) from kept`,
      [
        id,
        write(after),
        sequence,
        after.gameVersion,
        after.presenceVersion,
        ...duesOf(after),
        isOver(after),
        before.sequence,
        news.map((event) => event.sequence),
        news.map((event) => event.clientCommandId ?? null),
        news.map((event) => JSON.stringify(event)),
        channel,
        notice,
      ],
    )
    return kept.length > 0
  }

  private async keepSeats(before: Room | undefined, after: Room): Promise<void> {
    const hasBegun = after.status === 'PLAYING' && before?.status !== 'PLAYING'
    // From then on the apps tell in another way that somebody is there.
    const hasEnded = isOver(after) && before !== undefined && !isOver(before)
    for (const seat of after.seats) {
      const { epoch = 0, isOnline: wasThere = true } = seatIn(before, seat) ?? {}
      const wasSeen = seat.isOnline && (hasBegun || hasEnded || seat.epoch > epoch || !wasThere)
      await this.region.database.query(
        `insert into room_seats (room_id, player_id, is_house, is_open, is_online, epoch, last_seen_at)
         values ($1, $2, $3, $4, $5, $6, case when $7 then now() end)
         on conflict (room_id, player_id) do update set is_open = excluded.is_open, is_online = excluded.is_online,
           epoch = excluded.epoch, last_seen_at = coalesce(excluded.last_seen_at, room_seats.last_seen_at)`,
        [after.id, seat.playerId, seat.isHouse, !isOver(after), seat.isOnline, seat.epoch, wasSeen],
      )
    }
  }

  /** The change is written: once it is kept, this is the room. */
  private settle(room: Room): Room {
    const kept = { ...room, news: [] }
    this.region.database.whenKept(() => {
      const recent = [...(this.recent.get(room.id) ?? []), ...room.news].slice(-mostRecentEvents)
      this.recent.delete(room.id)
      this.recent.set(room.id, recent)
      forgetOldest(this.recent)
      this.remember(kept)
      for (const watcher of this.watchers) watcher(kept)
    })
    return kept
  }

  private remember(room: Room): Room {
    // Another request may have brought a newer one meanwhile.
    if (room.sequence < (this.known.get(room.id)?.sequence ?? 0)) return room
    this.known.delete(room.id)
    this.known.set(room.id, room)
    forgetOldest(this.known)
    return room
  }
}

/** A text in JSON, or none. */
const jsonText = String.raw`(?:null|"(?:[^"\\]|\\.)*")`

const seatIn = (room: Room | undefined, { playerId }: Seat) => room?.seats.find((seat) => seat.playerId === playerId)

function forgetOldest(map: Map<string, unknown>): void {
  const [oldest] = map.size > mostKept ? map.keys() : []
  if (oldest !== undefined) map.delete(oldest)
}

const duesOf = (room: Room) =>
  [nextDue(room), houseTasks(room)[0]?.at].map((time) => (time === undefined ? null : new Date(time)))

function write({ board: _board, news: _news, ...room }: Room): string {
  return JSON.stringify(room)
}

function read(state: string): Room {
  const room = JSON.parse(state) as Omit<Room, 'board' | 'news'>
  const bare = { ...room, news: [] }
  return { ...bare, board: boardAfter(bare, room.moves) }
}
