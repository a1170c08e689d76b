import { readKey } from '../../commands.ts'
import { type Context, signedIn } from '../../context.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import { currentHomeOf } from '../across/homes.ts'
import { roomsOf } from '../all.ts'
import { isOver, ownSeat, type Room, refused, type Seat } from '../game/room.ts'

type InRoom = { readonly roomId: string }

/** Enough for two friends, and too little to disturb anybody. */
const mostInGame = 60
const mostAtOnce = 5
const onceSeconds = 15

const chatTopic = (roomId: string) => `chat:${roomId}`

/** The player on the other side, if they can hear. The server's own players can't. */
const listenerIn = (room: Room, playerId: string) =>
  room.seats.find((seat) => seat.playerId !== playerId && !seat.isHouse)

/** Whom somebody has muted is kept with their account, wherever they play. */
async function capabilityOf(region: Region, room: Room, seat: Seat) {
  const listener = listenerIn(room, seat.playerId)
  const { database } = await currentHomeOf(region, seat)
  const muted = await database.query('select 1 from chat_mutes where player_id = $1 and muted_id = $2', [
    seat.playerId,
    listener?.playerId ?? '',
  ])
  return {
    presetAllowed: listener !== undefined && !isOver(room),
    mutedByMe: muted.length > 0,
    blocked: listener === undefined,
    reasonCode: isOver(room) ? 'CHAT_CLOSED' : undefined,
  }
}

/** The caller's room. */
async function enter({ roomId }: InRoom, context: Context) {
  const { id: playerId } = signedIn(context)
  const room = await roomsOf(context.region).get(roomId)
  return { playerId, room, seat: ownSeat(room, playerId) }
}

export const queries = {
  async gameChat({ roomId, afterSequence }: InRoom & { afterSequence: number }, context: Context) {
    const { region } = context
    const { playerId, seat } = await enter({ roomId }, context)
    const { schema } = (await currentHomeOf(region, seat)).database
    return region.database.query(
      `select sequence, 'PRESET' as kind, seat_color as "senderSeat", preset_code, exists (
         select 1 from ${schema}.chat_mutes as mutes where mutes.player_id = $2 and muted_id = room_chat.player_id) as "hiddenForMe"
       from room_chat where room_id = $1 and sequence > $3 order by sequence`,
      [roomId, playerId, afterSequence],
    )
  },

  async gameChatCapability(input: InRoom, context: Context) {
    const { room, seat } = await enter(input, context)
    return capabilityOf(context.region, room, seat)
  },
}

interface Message extends InRoom {
  readonly presetCode: string
  readonly idempotencyKey: string
}

export const mutations = {
  async setGameChatMuted({ roomId, muted }: InRoom & { muted: boolean }, context: Context) {
    const { region } = context
    const { room, playerId, seat } = await enter({ roomId }, context)
    const listener = listenerIn(room, playerId)
    if (!listener) throw refused('CHAT_BLOCKED', 'Nobody speaks here')
    const { database } = await currentHomeOf(region, seat)
    await database.query(
      muted
        ? 'insert into chat_mutes (player_id, muted_id) values ($1, $2) on conflict do nothing'
        : 'delete from chat_mutes where player_id = $1 and muted_id = $2',
      [playerId, listener.playerId],
    )
    return capabilityOf(region, room, seat)
  },

  async sendGameChatMessage({ input }: { input: Message }, context: Context) {
    const { database, events } = context.region
    const { roomId, presetCode } = input
    const { room, playerId, seat } = await enter(input, context)
    const key = readKey(input.idempotencyKey)
    if (isOver(room)) throw refused('CHAT_CLOSED', 'The game is over')
    if (!listenerIn(room, playerId)) throw refused('CHAT_BLOCKED', 'Nobody can hear this')
    const sequence = await database.transaction(async () => {
      await database.hold(chatTopic(roomId))
      const [said] = await database.query<{ sequence: number }>(
        'select sequence from room_chat where room_id = $1 and player_id = $2 and key = $3',
        [roomId, playerId, key],
      )
      if (said) return said.sequence
      const [spoken] = await database.query<{ all: number; lately: number; last: number }>(
        `select count(*) filter (where player_id = $2)::integer as all, coalesce(max(sequence), 0) as last,
           count(*) filter (where player_id = $2 and said_at > now() - make_interval(secs => $3))::integer as lately
         from room_chat where room_id = $1`,
        [roomId, playerId, onceSeconds],
      )
      const { all, lately, last } = spoken!
      if (all >= mostInGame) throw refused('CHAT_LIMIT', 'Enough has been said in this game')
      if (lately >= mostAtOnce) {
        throw new Refusal('RATE_LIMITED', 'Too many messages at once', {
          httpStatus: 429,
          retryAfterSeconds: onceSeconds,
        })
      }
      await database.query(
        `insert into room_chat (room_id, sequence, player_id, seat_color, preset_code, key)
         values ($1, $2, $3, $4, $5, $6)`,
        [roomId, last + 1, playerId, seat.color === 'black' ? 'BLACK' : 'WHITE', presetCode, key],
      )
      await events.send(chatTopic(roomId), { latestSequence: last + 1 })
      return last + 1
    })
    return { messageId: `${roomId}-${sequence}`, sequence, presetCode }
  },
}

export const subscriptions = {
  gameChatSignals: {
    async follow(input: InRoom, context: Context) {
      await enter(input, context)
      return context.region.events.follow(chatTopic(input.roomId))
    },
    answer: (signal: object) => signal,
  },
}
