import { randomInt } from 'node:crypto'
import { gameRulesWireName } from '#core/go/rules.ts'
import { ulid } from '#core/ids.ts'
import { rankIndex } from '#core/rating/ranks.ts'
import { type Context, signedIn } from '../context.ts'
import { networkDigests, passDoor } from '../players/limits.ts'
import { playerOf } from '../players/players.ts'
import { strengthOf } from '../ranks/strength.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { findOpponentsAnywhere } from './across/matches.ts'
import { wayAbroad } from './across/ways.ts'
import { roomsOf } from './all.ts'
import { refused } from './game/room.ts'
import { sessionOf } from './game/wire.ts'
import { matchTopic, radiusOf, type Ticket, tellOfTicket } from './matchmaker.ts'
import { searchSeconds } from './search-on.ts'
import { activeRoom, beginInTurn, readRules, readSize, requireFree, stopWaiting } from './seating.ts'
import { steadyNow } from './steady-now.ts'

/** After so long the server's own players sit down, as the search says: no two wait the same time. */
const houseMs = [20_000, 30_000] as const
/** Somebody who waits is told of it so long before: their app asks as often. */
const houseNearMs = 10_000
/** How long a ticket that came to nothing is still told of. */
const toldSeconds = 60
/** A match without a room after so long: the process that made it has died before it opened one. */
const seatingSeconds = 5
const unranked = '18k'

/** The newest ticket of this id or player. A match is told without its room until that stands. */
async function findTicket({ database }: Region, by: 'id' | 'player_id', value: string) {
  const [ticket] = await database.query<Ticket & { old: boolean; late: boolean; stands: boolean }>(
    `select *, closed_at < now() - make_interval(secs => $2) as old, closed_at < now() - make_interval(secs => $3) as late,
       exists (select 1 from rooms where rooms.id = room_id) as stands
     from match_tickets where ${by} = $1 order by id desc limit 1`,
    [value, toldSeconds, seatingSeconds],
  )
  if (ticket?.status !== 'MATCHED' || ticket.stands) return ticket
  return { ...ticket, status: ticket.late ? ('CANCELLED' as const) : ticket.status, room_id: null }
}

/** Whether this search may still begin a game: an app that got no answer asks for it again. */
async function leadsOn(region: Region, { status, room_id: roomId }: Ticket): Promise<boolean> {
  if (status !== 'MATCHED') return status === 'QUEUED'
  return !roomId || (await roomsOf(region).find(roomId))?.status === 'WAITING'
}

/** The server's own players neither hear nor speak. */
async function sitsOppositeHouse({ region, caller }: Context): Promise<boolean> {
  const room = caller?.kind === 'player' && (await activeRoom(region, roomsOf(region), caller.id))
  return room ? room.seats.some((seat) => seat.isHouse) : false
}

export const queries = {
  async myMatchTicket(_: unknown, context: Context) {
    const { region } = context
    const ticket = await findTicket(region, 'player_id', signedIn(context).id)
    if (!ticket?.old) return ticket
    const room = ticket.status === 'MATCHED' && (await activeRoom(region, roomsOf(region), ticket.player_id))
    return room && room.id === ticket.room_id ? ticket : undefined
  },

  activeCrossRegionGame: (_: unknown, context: Context) => wayAbroad(context),

  gameExperienceCapabilities: async (_: unknown, context: Context) => ({
    revision: '1',
    startExperience: true,
    handicap: false,
    timeline: false,
    presetChat: !(await sitsOppositeHouse(context)),
    share: true,
    poster: true,
    postGameBenefit: false,
  }),
}

interface Search {
  readonly kind: string
  readonly boardSize: number
  readonly rules: string
}

export const mutations = {
  async enqueueMatch({ input }: { input: Search }, context: Context) {
    const { region, client } = context
    const { database } = region
    const player = await playerOf(context)
    if (input.kind !== 'RANKED') throw new Refusal('INVALID_REQUEST', 'Only ranked games are matched')
    const size = readSize(input.boardSize)
    const rules = gameRulesWireName(readRules(input.rules))
    await passDoor(region, 'begin', player.id)
    const rooms = roomsOf(region)
    const ticketId = await beginInTurn(region, player.id, async () => {
      const last = await findTicket(region, 'player_id', player.id)
      if (last?.board_size === size && last.rules === rules && (await leadsOn(region, last))) return last.id
      await requireFree(region, player.id)
      if (await wayAbroad(context)) throw refused('ACTIVE_GAME_EXISTS', 'Finish your other game first')
      await stopWaiting(region, rooms, player.id)
      const id = ulid()
      const { rating } = await strengthOf(region, player)
      const house = new Date(Date.now() + randomInt(...houseMs))
      await database.query(
        `insert into match_tickets
           (id, player_id, board_size, rules, go_rank, rating, expires_at, house_at, networks, session_id)
         values ($1, $2, $3, $4, $5, $6, now() + make_interval(secs => $7), $8, $9, $10)`,
        [
          id,
          player.id,
          size,
          rules,
          player.go_rank ?? unranked,
          rating,
          searchSeconds,
          house,
          networkDigests(client),
          signedIn(context).sessionId,
        ],
      )
      return id
    })
    await findOpponentsAnywhere(region)
    return findTicket(region, 'id', ticketId)
  },

  async cancelMatch({ ticketId }: { ticketId: string }, context: Context) {
    const [ticket] = await context.region.database.query<Ticket>(
      `update match_tickets set status = 'CANCELLED', closed_at = now()
       where id = $1 and player_id = $2 and status = 'QUEUED' returning *`,
      [ticketId, signedIn(context).id],
    )
    if (ticket) await tellOfTicket(context.region, ticket)
    return { ok: ticket !== undefined }
  },
}

interface TicketNotice {
  readonly type: string
  readonly ticketId: string
  readonly status: string
  readonly roomId: string | null
}

export const subscriptions = {
  matchEvents: {
    follow: (_: unknown, context: Context) => context.region.events.follow(matchTopic(signedIn(context).id)),
    async answer(notice: TicketNotice, _: unknown, context: Context) {
      const room = notice.roomId ? await roomsOf(context.region).find(notice.roomId) : undefined
      return {
        ...notice,
        session: room && sessionOf(room, signedIn(context).id, steadyNow(context.region)),
        crossRegionGame: notice.roomId && !room ? await wayAbroad(context, notice.roomId) : undefined,
      }
    },
  },
}

/** One of the server's own players is about to sit down; the app tells of that by a radius below zero. */
const isHouseNear = ({ settings }: Region, { status, house_at: houseAt }: Ticket) =>
  settings.housePlayers && status === 'QUEUED' && houseAt.getTime() - Date.now() < houseNearMs

export const types = {
  MatchTicket: {
    ticketId: ({ id }: Ticket) => id,
    kind: () => 'RANKED',
    rankIndex: ({ go_rank: rank }: Ticket) => rankIndex(rank),
    searchRadius: (ticket: Ticket, _: unknown, { region }: Context) =>
      isHouseNear(region, ticket) ? -1 : radiusOf(ticket, Date.now()),
    crossRegionGame: ({ room_id: roomId }: Ticket, _: unknown, context: Context) =>
      roomId ? wayAbroad(context, roomId) : undefined,
  },
}
