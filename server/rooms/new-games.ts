import { createHmac, randomBytes } from 'node:crypto'
import { type Context, signedIn } from '../context.ts'
import { notify } from '../notifications/notifications.ts'
import { networkDigests, passDoor } from '../players/limits.ts'
import { playerOf } from '../players/players.ts'
import { sameBytes } from '../players/tokens.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from './all.ts'
import { ownSeat, type Room, refused, type Seat } from './game/room.ts'
import { type RoomSetting, sitDown, startGame } from './game/seats.ts'
import { sessionOf } from './game/wire.ts'
import { FreeHousePlayers, housePlayerFor, keepHouseNetworks } from './house/players.ts'
import {
  activeRoom,
  beginInTurn,
  drawLots,
  readRules,
  readSize,
  requireFree,
  seat,
  sitterOf,
  stopWaiting,
} from './seating.ts'
import { steadyNow } from './steady-now.ts'

interface RoomInput {
  readonly mode: string
  readonly creatorColor: string
  readonly boardSize: number
  readonly rules: string
  readonly positionEstimateRequested?: boolean
  readonly handicap?: number
}

interface QuickInput {
  readonly boardSize: number
  readonly playerColor: string
  readonly opponentRank: string
  readonly rules: string
}

/** Within this time an app that got no answer asks again. */
const repeatMs = 10_000

/** The casual game that this player has only just begun, and asks for again. Any other one stands in the way. */
async function justBegun(
  region: Region,
  playerId: string,
  { size, rules, estimate }: Pick<RoomSetting, 'size' | 'rules' | 'estimate'>,
): Promise<Room | undefined> {
  const room = await activeRoom(region, roomsOf(region), playerId)
  const isSame = room?.mode === 'CASUAL' && room.size === size && room.rules === rules && room.estimate === estimate
  if (isSame && room.createdAt > steadyNow(region) - repeatMs) return room
  await requireFree(region, playerId)
  return undefined
}

export const mutations = {
  async createRoomSession({ input }: { input: RoomInput }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    const { handicap = 0 } = input
    if (input.mode !== 'CASUAL') throw new Refusal('INVALID_REQUEST', 'Ranked games begin with a ticket')
    if (handicap !== 0 && !(handicap >= 2 && handicap <= 9)) throw new Refusal('INVALID_REQUEST', 'Impossible handicap')
    await passDoor(region, 'begin', player.id)
    const creator = sitterOf(player)
    const setting = {
      mode: 'CASUAL',
      size: readSize(input.boardSize),
      rules: readRules(input.rules),
      handicap,
      estimate: input.positionEstimateRequested ? 'ASSISTED_CASUAL' : 'DISABLED',
      byHand: true,
    } as const
    const seats = input.creatorColor === 'WHITE' ? [undefined, creator] : [creator]
    const room = await beginInTurn(
      region,
      player.id,
      async () =>
        (await justBegun(region, player.id, setting)) ?? (await seat(region, roomsOf(region), setting, ...seats)),
    )
    return sessionOf(room, player.id, steadyNow(region))
  },

  async startQuickGame({ input }: { input: QuickInput }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    const size = readSize(input.boardSize)
    const rules = readRules(input.rules)
    await passDoor(region, 'begin', player.id)
    const setting = { mode: 'CASUAL', size, rules, estimate: 'AI_CASUAL', byHand: false } as const
    const room = await beginInTurn(region, player.id, async () => {
      const begun = await justBegun(region, player.id, setting)
      if (begun) return begun
      const networks = networkDigests(context.client)
      if (!(await FreeHousePlayers.count(region)).take(networks)) {
        throw refused('NOBODY_FREE', 'All of our players are busy. Try again soon.')
      }
      const opponent = await housePlayerFor(region, input.opponentRank)
      const isBlack = input.playerColor === 'RANDOM' ? drawLots() : input.playerColor !== 'WHITE'
      const both = [sitterOf(player), sitterOf(opponent, true)] as const
      const rooms = roomsOf(region)
      const { id } = await seat(region, rooms, setting, ...(isBlack ? both : ([both[1], both[0]] as const)))
      await keepHouseNetworks(region, id, networks)
      return rooms.change(id, startGame)
    })
    return sessionOf(room, player.id, steadyNow(region))
  },

  async createFriendRoomInvite({ roomId }: { roomId: string }, context: Context) {
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(context.region).get(roomId)
    ownSeat(room, playerId)
    if (room.mode !== 'CASUAL' || room.status !== 'WAITING') throw refused('ROOM_FULL', 'Nobody can be invited here')
    const open = `${roomId}-${randomBytes(6).toString('hex')}`
    return `${open}-${seal(context.region, open)}`
  },

  async joinFriendRoomInvite({ token }: { token: string }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    const [, open = '', roomId = '', given = ''] = /^((\w{26})-\w{12})-([\w-]{43})$/.exec(token) ?? []
    if (!sameBytes(Buffer.from(given), Buffer.from(seal(region, open)))) {
      throw new Refusal('INVITE_INVALID', 'This invitation is not good here', { httpStatus: 404 })
    }
    const rooms = roomsOf(region)
    const room = await rooms.get(roomId)
    // Two who have invited each other meet where the first of them sat down.
    const own = await activeRoom(region, rooms, player.id)
    const isThere = ({ playerId }: Seat) => own?.seats.some((seat) => seat.playerId === playerId)
    if (own?.seats.length === 2 && room.seats.every(isThere)) return own.id
    const sit = (before: Room, now: number) => sitDown(before, sitterOf(player), now)
    if (sit(room, steadyNow(region)) !== room) {
      // Only now: where no seat is free, the player goes on waiting elsewhere.
      await stopWaiting(region, rooms, player.id)
      const joined = await rooms.change(roomId, sit)
      for (const { playerId } of joined.seats) await callToFriend(region, joined, playerId)
    }
    return roomId
  },
}

/** Tells a player who isn't there that a friend waits at their board. Whoever has just left is missed only after a while. */
export async function callToFriend(region: Region, { id, status, start, seats }: Room, playerId: string) {
  const isAway = seats.some((seat) => seat.playerId === playerId && !seat.isOnline)
  const friend = seats.find((seat) => seat.playerId !== playerId && seat.isOnline)
  if (status !== 'WAITING' || !start.byHand || !isAway || !friend) return
  await notify(region, playerId, { type: 'FRIEND_WAITS', subject: id, otherId: friend.playerId })
}

/** What only this region could have written under an invitation. */
const seal = (region: Region, text: string) =>
  createHmac('sha256', region.keys.codes).update(`room-invite:${text}`).digest('base64url')
