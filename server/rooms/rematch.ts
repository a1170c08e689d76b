import type { StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { once } from '../commands.ts'
import { type Context, signedIn } from '../context.ts'
import { isDuplicate } from '../database/database.ts'
import { getPlayer } from '../players/players.ts'
import type { Region } from '../region.ts'
import { isAcross } from './across/homes.ts'
import { roomsOf } from './all.ts'
import { abort } from './game/finish.ts'
import { isOver, ownSeat, type Room, refused } from './game/room.ts'
import { seat, sitterOf } from './seating.ts'

const offerSeconds = 60
/** The server's own players think a moment before they agree. */
const houseMs = 2500

interface Offer {
  readonly id: string
  readonly room_id: string
  readonly player_id: string
  readonly status: 'PENDING' | 'ACCEPTED' | 'DECLINED' | 'CANCELLED'
  readonly new_room_id: string
  readonly offered_at: Date
  readonly expires_at: Date
}

async function newestOffer({ database }: Region, roomId: string): Promise<Offer | undefined> {
  const [offer] = await database.query<Offer>(
    'select * from rematch_offers where room_id = $1 order by offered_at desc, id desc limit 1',
    [roomId],
  )
  return offer
}

async function offerOf({ database }: Region, id: string): Promise<Offer> {
  const [offer] = await database.query<Offer>('select * from rematch_offers where id = $1', [id])
  if (!offer) throw refused('REMATCH_NOT_FOUND', 'There is no such offer')
  return offer
}

const hasExpired = ({ status, expires_at: expiresAt }: Offer) =>
  status === 'PENDING' && expiresAt.getTime() < Date.now()

/** The last game that two have played again since. Through all those between, an old link would lead for minutes. */
async function lastRoomFrom({ database }: Region, roomId: string): Promise<string> {
  const [last] = await database.query<{ id: string }>(
    `with recursive later (id) as (
       select $1::text
       union select new_room_id from later join rematch_offers on room_id = later.id and status = 'ACCEPTED'
     ) select max(id) as id from later`,
    [roomId],
  )
  return last!.id
}

/** Somebody waits for the answer. */
const isOpen = (offer: Offer) => offer.status === 'PENDING' && !hasExpired(offer)

/** An offer that came to nothing leaves room for the next one, but who was refused does not ask again. */
const mayAsk = (last: Offer | undefined, playerId: string) =>
  !last || (!isOpen(last) && last.status !== 'ACCEPTED' && !(last.status === 'DECLINED' && last.player_id === playerId))

function told(offer: Offer, playerId: string) {
  const requestedByMe = offer.player_id === playerId
  return {
    id: offer.id,
    expiresAt: offer.expires_at,
    sourceRoomId: offer.room_id,
    status: hasExpired(offer) ? 'EXPIRED' : offer.status,
    requestedByMe,
    canRespond: isOpen(offer) && !requestedByMe,
    canCancel: isOpen(offer) && requestedByMe,
    newRoomId: offer.status === 'ACCEPTED' ? offer.new_room_id : undefined,
  }
}

/** Why the two can't play again now. */
type Obstacle = 'NOT_PLAYED' | 'ANOTHER_REGION' | 'IN_ANOTHER_GAME' | 'OPPONENT_IN_ANOTHER_GAME' | 'OPPONENT_AWAY'

/** Both must have had a game, however short, and neither may have begun another one or left for good. */
async function obstacleTo({ database }: Region, room: Room, playerId: string): Promise<Obstacle | undefined> {
  if (!isOver(room) || room.startedAt === undefined) return 'NOT_PLAYED'
  if (isAcross(room)) return 'ANOTHER_REGION'
  const players = await database.query<{ id: string; is_busy: boolean }>(
    `select id, exists (select 1 from room_seats where player_id = players.id and is_open and not is_house) as is_busy
     from players where id = any($1::text[]) and state in ('ACTIVE', 'TRANSFERRING')`,
    [room.seats.map((seat) => seat.playerId)],
  )
  const busy = players.filter((player) => player.is_busy)
  if (busy.some(({ id }) => id === playerId)) return 'IN_ANOTHER_GAME'
  if (busy.length > 0) return 'OPPONENT_IN_ANOTHER_GAME'
  return players.length < room.seats.length ? 'OPPONENT_AWAY' : undefined
}

/** Who is still there asks every two seconds. */
const awaySeconds = 10

/** Hears that the player still looks at the finished game, and tells whether the opponent does. */
async function isOpponentThere({ database }: Region, room: Room, playerId: string): Promise<boolean> {
  if (room.seats.some((seat) => seat.isHouse)) return true
  await database.query(
    `update room_seats set last_seen_at = now()
     where room_id = $1 and player_id = $2 and coalesce(last_seen_at, '-infinity') < now() - interval '3 seconds'`,
    [room.id, playerId],
  )
  const there = await database.query(
    `select 1 from room_seats
     where room_id = $1 and player_id <> $2 and last_seen_at > now() - make_interval(secs => $3)`,
    [room.id, playerId, awaySeconds],
  )
  return there.length > 0
}

export const queries = {
  async rematchState({ roomId }: { roomId: string }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(region).get(roomId)
    ownSeat(room, playerId)
    let offer = await newestOffer(region, roomId)
    const hasHouse = room.seats.some((other) => other.isHouse)
    if (hasHouse && offer && isOpen(offer) && Date.now() - offer.offered_at.getTime() > houseMs) {
      offer = await accept(region, room, offer)
    }
    const isThere = await isOpponentThere(region, room, playerId)
    const obstacle = await obstacleTo(region, room, playerId)
    const answer = offer && told(offer, playerId)
    return {
      available: !obstacle && mayAsk(offer, playerId),
      reasonCode: obstacle ?? (isThere ? undefined : 'OPPONENT_AWAY'),
      offer: answer?.newRoomId ? { ...answer, newRoomId: await lastRoomFrom(region, answer.newRoomId) } : answer,
    }
  },
}

export const mutations = {
  async requestRematch({ input }: { input: { roomId: string; idempotencyKey: string } }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const room = await roomsOf(region).get(input.roomId)
    ownSeat(room, playerId)
    const { answer } = await once(region, { playerId, key: input.idempotencyKey, input }, async () => {
      await region.database.hold(`rematch:${room.id}`)
      const last = await newestOffer(region, room.id)
      if (last && isOpen(last)) return last.id
      if (!mayAsk(last, playerId) || (await obstacleTo(region, room, playerId))) {
        throw refused('REMATCH_NOT_AVAILABLE', 'You cannot play again now')
      }
      const [offer] = await region.database.query<Offer>(
        `insert into rematch_offers (id, room_id, player_id, new_room_id, expires_at)
         values ($1, $2, $3, $4, now() + make_interval(secs => $5)) returning *`,
        [ulid(), room.id, playerId, ulid(), offerSeconds],
      )
      return offer!.id
    })
    const offer = await offerOf(region, answer)
    // The opponent has asked a moment before: the two agree.
    const isAgreed = isOpen(offer) && offer.player_id !== playerId
    return told(isAgreed ? await accept(region, room, offer) : offer, playerId)
  },

  async respondRematch({ input }: { input: { offerId: string; accept: boolean } }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const offer = await offerOf(region, input.offerId)
    const room = await roomsOf(region).get(offer.room_id)
    ownSeat(room, playerId)
    if (offer.player_id === playerId) throw refused('REMATCH_NOT_AVAILABLE', 'This offer is your own')
    if (!isOpen(offer)) return told(offer, playerId)
    return told(input.accept ? await accept(region, room, offer) : await close(region, offer, 'DECLINED'), playerId)
  },

  async cancelRematch({ offerId }: { offerId: string }, context: Context) {
    const { region } = context
    const { id: playerId } = signedIn(context)
    const offer = await offerOf(region, offerId)
    if (offer.player_id !== playerId) throw refused('REMATCH_NOT_FOUND', 'There is no such offer')
    return told(offer.status === 'PENDING' ? await close(region, offer, 'CANCELLED') : offer, playerId)
  },
}

async function close(region: Region, offer: Offer, status: Offer['status']): Promise<Offer> {
  const [closed] = await region.database.query<Offer>(
    `update rematch_offers set status = $2 where id = $1 and status = 'PENDING' returning *`,
    [offer.id, status],
  )
  // Somebody may have been faster: what they did holds.
  return closed ?? offerOf(region, offer.id)
}

/** Opens the new room, with the colours exchanged. Its id is known from the start, so that there is only ever one. */
async function accept(region: Region, before: Room, offer: Offer): Promise<Offer> {
  const sitter = async (color: StoneColor) => {
    const old = before.seats.find((other) => other.color === color)
    return old && sitterOf(await getPlayer(region, old.playerId), old.isHouse)
  }
  const { mode, size, rules, handicap, estimate } = before
  const setting = { id: offer.new_room_id, mode, size, rules, handicap, estimate, byHand: false }
  try {
    await seat(region, roomsOf(region), setting, await sitter('white'), await sitter('black'))
  } catch (error) {
    if (!isDuplicate(error, 'rooms_pkey')) throw error
  }
  const closed = await close(region, offer, 'ACCEPTED')
  // Declined or withdrawn at the same moment: nobody comes.
  if (closed.status !== 'ACCEPTED') {
    await roomsOf(region).change(offer.new_room_id, (room, now) =>
      room.status === 'WAITING' ? abort(room, 'SESSION_EXPIRED', now) : room,
    )
  }
  return closed
}
