import { randomInt } from 'node:crypto'
import { type GameRule, parseGameRules } from '#core/go/rules.ts'
import { ulid } from '#core/ids.ts'
import type { Player } from '../players/players.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from './all.ts'
import { abort } from './game/finish.ts'
import { type Room, refused, type Sitter, type TimeControl } from './game/room.ts'
import { openRoom, type RoomSetting } from './game/seats.ts'
import { steadyNow } from './steady-now.ts'
import type { Rooms } from './store.ts'

/** How long somebody who waits alone for a friend is led back to the room, unless they close it: friends come late. */
const waitingMs = 3_600_000

export const sitterOf = (player: Player, isHouse = false): Sitter => ({
  playerId: player.id,
  name: player.display_name,
  avatarUrl: player.avatar_url,
  rank: player.go_rank,
  isHouse,
})

export function readSize(size: number): number {
  if (![9, 13, 19].includes(size)) throw new Refusal('INVALID_REQUEST', 'Boards have 9, 13 or 19 lines')
  return size
}

export function readRules(name: string): GameRule {
  try {
    return parseGameRules(name)
  } catch {
    throw new Refusal('INVALID_REQUEST', 'There are no such rules')
  }
}

const seconds = 1000
const shortTime: TimeControl = { mainMs: 300 * seconds, periods: 3, periodMs: 20 * seconds }
const usualTime: TimeControl = { mainMs: 600 * seconds, periods: 3, periodMs: 30 * seconds }

function timeFor({ settings }: Region, size: number): TimeControl {
  const [, main, periods, period] = /^(\d+)(?:\+(\d+)x(\d+))?$/.exec(settings.gameTime ?? '') ?? []
  if (main === undefined) return size === 9 ? shortTime : usualTime
  return { mainMs: Number(main) * seconds, periods: Number(periods ?? 0), periodMs: Number(period ?? 0) * seconds }
}

type NewRoom = Omit<RoomSetting, 'id' | 'time'> & { readonly id?: string }

/** Opens a room. Who sits in another one that nobody joined leaves that. */
export async function seat(
  region: Region,
  rooms: Rooms,
  setting: NewRoom,
  black?: Sitter,
  white?: Sitter,
): Promise<Room> {
  for (const sitter of [black, white]) if (sitter && !sitter.isHouse) await stopWaiting(region, rooms, sitter.playerId)
  const time = timeFor(region, setting.size)
  return rooms.open(openRoom({ id: ulid(), ...setting, time }, { black, white }, steadyNow(region)))
}

/**
 * Lets a player begin one thing at a time. An app that gets no answer asks again, often while the first question is still
 * being answered: what came of that must be there when the second one looks.
 */
export const beginInTurn = <T>({ database }: Region, playerId: string, work: () => Promise<T>): Promise<T> =>
  database.transaction(async () => {
    await database.hold(`begin:${playerId}`)
    return work()
  })

export const drawLots = () => randomInt(2) === 0

async function openRoomIds({ database }: Region, playerId: string): Promise<string[]> {
  const rows = await database.query<{ room_id: string }>(
    `select room_id from room_seats join rooms on rooms.id = room_id
     where player_id = $1 and is_open and host is null`,
    [playerId],
  )
  return rows.map(({ room_id: id }) => id)
}

const isAlone = ({ status, seats }: Room) => status === 'WAITING' && seats.length === 1

/** Who sits down waits nowhere else: whoever was matched with them would find an empty chair. */
export async function stopWaiting(region: Region, rooms: Rooms, playerId: string): Promise<void> {
  await region.database.query(
    `update match_tickets set status = 'CANCELLED', closed_at = now() where player_id = $1 and status = 'QUEUED'`,
    [playerId],
  )
  for (const id of await openRoomIds(region, playerId)) {
    await rooms.change(id, (room, now) => (isAlone(room) ? abort(room, 'SESSION_EXPIRED', now) : room))
  }
}

/** The game that a player has not finished yet. */
export async function activeRoom(region: Region, rooms: Rooms, playerId: string): Promise<Room | undefined> {
  for (const id of await openRoomIds(region, playerId)) {
    const room = await rooms.find(id)
    if (room && !(isAlone(room) && room.createdAt < steadyNow(region) - waitingMs)) return room
  }
  return undefined
}

/** Refuses who has a game already, also one in which a friend is still waited for: the link is on its way. */
export async function requireFree(region: Region, playerId: string): Promise<void> {
  if (await activeRoom(region, roomsOf(region), playerId)) {
    throw refused('ACTIVE_GAME_EXISTS', 'Finish your other game first')
  }
}
