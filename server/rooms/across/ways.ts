import { type Context, signedIn } from '../../context.ts'
import { roomPass } from '../../players/sessions.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import { endpointOf } from '../../regions/regions.ts'
import { roomsOf } from '../all.ts'
import type { Room } from '../game/room.ts'

/** Longer than any game: a pass is never renewed. */
const passHours = 12

interface GameAbroad {
  readonly roomId: string
  readonly host: Region
}

/** The game of a player that another region hosts: the one of this room, or else the one that isn't over. */
async function gameAbroad({ database, all }: Region, playerId: string, roomId?: string) {
  const [game] = await database.query<{ id: string; host: string }>(
    `select rooms.id, host from room_seats join rooms on rooms.id = room_id
     where player_id = $1 and host is not null and case when $2::text is null then is_open else room_id = $2 end`,
    [playerId, roomId ?? null],
  )
  const host = game && all.find(({ id }) => id === game.host)
  return host && ({ roomId: game.id, host } satisfies GameAbroad)
}

/** The room of a player's unfinished game in another region. */
export async function roomAbroad(region: Region, playerId: string): Promise<Room | undefined> {
  const game = await gameAbroad(region, playerId)
  return game && roomsOf(game.host).find(game.roomId)
}

/** Where the caller plays in another region, with the pass to that room. */
export async function wayAbroad(context: Context, roomId?: string) {
  const { id, sessionId } = signedIn(context)
  const game = await gameAbroad(context.region, id, roomId)
  if (!game) return undefined
  const expiresAt = new Date(Date.now() + passHours * 3_600_000)
  return {
    hostRegion: endpointOf(game.host, context),
    roomId: game.roomId,
    roomAccessToken: await roomPass(context.region, sessionId, { ...game, expiresAt }),
    expiresAt,
  }
}

/** What the pass to a room opens. */
const openToVisitors: ReadonlySet<string> = new Set([
  'gameSession',
  'gameNegotiationState',
  'joinRoomSession',
  'resumeRoom',
  'roomHeartbeat',
  'reportGameReady',
  'setGameReady',
  'playMove',
  'passTurn',
  'resignGame',
  'toggleDeadStone',
  'confirmScore',
  'continuePlay',
  'refereeGame',
  'adjudicateGame',
  'requestGameNegotiation',
  'respondGameNegotiation',
  'roomChannel',
])

interface Arguments {
  readonly roomId?: unknown
  readonly input?: { readonly roomId?: unknown } | null
}

/**
 * Carries out an operation where its room is. Who comes with the pass to a room can do nothing else; and who asks at home
 * for a room that another region hosts is answered from there.
 */
export async function whereTheRoomIs<T>(
  name: string,
  args: Arguments,
  context: Context,
  work: (context: Context) => T,
): Promise<Awaited<T>> {
  const roomId = args.roomId ?? args.input?.roomId
  const { caller, region } = context
  if (caller?.visit) {
    const isOpen = openToVisitors.has(name) && roomId === caller.visit.roomId
    if (!isOpen) throw new Refusal('ROOM_FORBIDDEN', 'This pass opens one room and nothing else', { httpStatus: 403 })
    return await work(context)
  }
  try {
    return await work(context)
  } catch (error) {
    const isMissing = error instanceof Refusal && error.extensions.code === 'ROOM_NOT_FOUND'
    if (!isMissing || caller?.kind !== 'player' || typeof roomId !== 'string') throw error
    const game = await gameAbroad(region, caller.id, roomId)
    if (!game) throw error
    return await work({ ...context, region: game.host })
  }
}
