import { parseGameRules } from '#core/go/rules.ts'
import { ulid } from '#core/ids.ts'
import { rankIndex } from '#core/rating/ranks.ts'
import { logFault } from '../log.ts'
import { getPlayer } from '../players/players.ts'
import type { Region } from '../region.ts'
import { roomsOf } from './all.ts'
import { FreeHousePlayers, housePlayerFor, keepHouseNetworks } from './house/players.ts'
import { searchSeconds } from './search-on.ts'
import { drawLots, seat, sitterOf } from './seating.ts'

/** A row of the table `match_tickets`. */
export interface Ticket {
  readonly id: string
  readonly player_id: string
  readonly status: 'QUEUED' | 'MATCHED' | 'CANCELLED' | 'EXPIRED'
  readonly board_size: number
  readonly rules: string
  readonly go_rank: string
  readonly rating: number
  readonly queued_at: Date
  readonly expires_at: Date
  readonly house_at: Date
  readonly room_id: string | null
  readonly networks: string | null
  /** Whom the player has met, the last first, also where nothing came of it; somebody may be there more than once. */
  readonly met?: readonly string[]
  /** People with whom no game has come about lately, once for each time. */
  readonly missed?: readonly string[]
  /** Twice in a row no game has come about, whoever was to blame. */
  readonly is_unlucky?: boolean
}

/** Who began another game at the very moment of searching, or has signed out, would leave the opponent alone. */
export const isGone = `(
  exists (select 1 from room_seats where room_seats.player_id = match_tickets.player_id and is_open)
  or exists (select 1 from sessions where sessions.id = match_tickets.session_id and ended_code is not null))`

/** The opponents of a player's last games. */
const lastOpponents = (games: number, which = 'true') => `
  select others.player_id from (
    select room_id from room_seats where room_seats.player_id = match_tickets.player_id order by room_id desc limit ${games}
  ) as last join room_seats as others using (room_id) where others.player_id <> match_tickets.player_id and ${which}
  order by room_id desc`

const cameToNothing = `not others.is_house and not exists (
  select 1 from game_records where game_records.player_id = match_tickets.player_id and game_records.id = room_id)`

/** All who wait, the longest first. */
export const waitingTickets = `
  select *, array(${lastOpponents(3)}) as met, array(${lastOpponents(10, cameToNothing)}) as missed,
    cardinality(array(${lastOpponents(2, cameToNothing)})) > 1 as is_unlucky
  from match_tickets where status = 'QUEUED'`

/** The topic of a player's match tickets. */
export const matchTopic = (playerId: string) => `match:${playerId}`

const eventTypes = {
  QUEUED: 'match.queued',
  MATCHED: 'match.ready',
  CANCELLED: 'match.cancelled',
  EXPIRED: 'match.expired',
}

export function tellOfTicket(
  { events }: Region,
  { id: ticketId, player_id: playerId, status, room_id: roomId }: Ticket,
) {
  return events.send(matchTopic(playerId), { type: eventTypes[status], ticketId, status, roomId })
}

const furthest = 2
const patienceMs = 4000
/** After so much patience one of the server's own players would have sat down. */
const alonePatience = 10
const patienceOf = ({ queued_at: queuedAt }: Pick<Ticket, 'queued_at'>, now: number) =>
  Math.floor(Math.max(now - queuedAt.getTime(), 0) / patienceMs)

/** By how many ranks an opponent may differ: none at first, then one more after every few seconds, up to two. */
export const radiusOf = (ticket: Pick<Ticket, 'queued_at'>, now: number) => Math.min(patienceOf(ticket, now), furthest)

/** Who looks for a game under one of these rule sets plays it no differently under the other. */
const sameGame: Readonly<Record<string, string>> = { aga: 'chinese', korean: 'japanese' }
const countingOf = ({ rules }: Ticket) => sameGame[rules] ?? rules

/** How often one of the two stands in the other's list. Only one of two regions knows who sat at both sides. */
function timesIn(list: 'met' | 'missed', one: Ticket, other: Ticket): number {
  const timesOf = (ticket: Ticket, { player_id: id }: Ticket) => ticket[list]?.filter((met) => met === id).length ?? 0
  return Math.max(timesOf(one, other), timesOf(other, one))
}

/** In how many of their last games the two were opponents. */
const timesMet = (one: Ticket, other: Ticket) => timesIn('met', one, other)

/**
 * Who is unlucky plays with one of the house, whoever else searches. Where none has sat down for so long, all of them play
 * or there are none. A search that goes on after somebody who never came has begun anew.
 */
const waitsForHouse = ({ is_unlucky: isUnlucky, expires_at: expiresAt }: Ticket, now: number) =>
  isUnlucky === true && now - (expiresAt.getTime() - searchSeconds * 1000) < alonePatience * patienceMs

/** Some never come, or leave at once: who meets them again and again would get no game for as long as that goes on. */
const meetInVain = (one: Ticket, other: Ticket) => timesIn('missed', one, other) > 1

/**
 * Pairs those who wait, the longest first, each with the nearest in strength that both accept; of two as near with the one
 * who likes the same rules. Who has just met goes to somebody new who is within reach, and waits for one a little: each
 * game that they have had lately is like a rank between them.
 */
export function pairUp<T extends Ticket>(tickets: readonly T[], now: number): (readonly [T, T])[] {
  const pairs: (readonly [T, T])[] = []
  const waiting = [...tickets].sort((a, b) => a.queued_at.getTime() - b.queued_at.getTime())
  const there = new Set(tickets.map(({ player_id: id, board_size: size }) => `${id} ${size}`))
  const wouldMeetAgain = ({ met = [], board_size: size }: T) => met.some((id) => there.has(`${id} ${size}`))
  for (let first = waiting.shift(); first; first = waiting.shift()) {
    const { rating, go_rank: rank } = first
    const distance = (other: T) => Math.abs(other.rating - rating)
    const ranksApart = (other: T) => Math.abs((rankIndex(other.go_rank) ?? 0) - (rankIndex(rank) ?? 0))
    const accepts = (other: T) => {
      const meetings = timesMet(first!, other)
      if (ranksApart(other) > furthest || waitsForHouse(first!, now) || waitsForHouse(other, now)) return false
      const patience = Math.min(patienceOf(first!, now), patienceOf(other, now))
      if (meetInVain(first!, other)) return patience >= alonePatience
      // Rather a person than one of the server's own players, who would sit down now, and rather a new one than the last.
      const isEager = (ticket: T) => ticket.house_at.getTime() <= now || (meetings === 0 && wouldMeetAgain(ticket))
      return isEager(first!) || isEager(other) || ranksApart(other) + meetings <= patience
    }
    const countsOtherwise = (other: T) => Number(countingOf(other) !== countingOf(first!))
    const [second] = waiting
      .filter((other) => other.board_size === first!.board_size && accepts(other))
      .sort(
        (a, b) =>
          timesMet(first!, a) - timesMet(first!, b) ||
          ranksApart(a) - ranksApart(b) ||
          countsOtherwise(a) - countsOtherwise(b) ||
          distance(a) - distance(b),
      )
    if (!second) continue
    waiting.splice(waiting.indexOf(second), 1)
    pairs.push([first, second])
  }
  return pairs
}

interface Match {
  readonly roomId: string
  readonly tickets: readonly Ticket[]
}

/** Makes all matches that can be made now. Processes take turns, so that nobody is matched twice. */
export async function findOpponents(region: Region): Promise<void> {
  const { database } = region
  const [anybody] = await database.query(`select 1 from match_tickets where status = 'QUEUED' limit 1`)
  if (!anybody) return
  const matches = await database.transaction(async (): Promise<readonly Match[]> => {
    await database.hold(`${database.schema}:matches`)
    await database.query(
      `update match_tickets set status = 'CANCELLED', closed_at = now() where status = 'QUEUED' and ${isGone}`,
    )
    const queued = await database.query<Ticket>(`${waitingTickets} order by queued_at for update`)
    if (queued.length === 0) return []
    const now = Date.now()
    const isLate = (ticket: Ticket) => ticket.expires_at.getTime() <= now
    for (const ticket of queued.filter(isLate)) await close(region, ticket, 'EXPIRED')
    const open = queued.filter((ticket) => !isLate(ticket))
    const pairs = pairUp(open, now)
    const alone = open.filter((ticket) => !pairs.flat().includes(ticket))
    const due = alone.filter((ticket) => ticket.house_at.getTime() <= now)
    const house = region.settings.housePlayers && due.length > 0 ? await FreeHousePlayers.count(region) : undefined
    const networksOf = (ticket: Ticket) => ticket.networks ?? ''
    const seated = due.filter((ticket) => house?.take(networksOf(ticket)))
    const left = alone.filter((ticket) => !seated.includes(ticket))
    const seatedLater = left.filter(
      (ticket) => due.includes(ticket) && house?.takeRest(networksOf(ticket), left.map(networksOf)),
    )
    const matched = [...pairs, ...[...seated, ...seatedLater].map((ticket) => [ticket])].map((tickets) => ({
      roomId: ulid(),
      tickets,
    }))
    for (const { roomId, tickets } of matched) {
      for (const ticket of tickets) {
        await database.query(
          `update match_tickets set status = 'MATCHED', room_id = $2, closed_at = now() where id = $1`,
          [ticket.id, roomId],
        )
      }
    }
    return matched
  })
  await Promise.all(matches.map((match) => begin(region, match)))
}

export async function close(region: Region, ticket: Ticket, status: Ticket['status']): Promise<void> {
  await region.database.query('update match_tickets set status = $2, room_id = null, closed_at = now() where id = $1', [
    ticket.id,
    status,
  ])
  await tellOfTicket(region, { ...ticket, status, room_id: null })
}

async function begin(region: Region, { roomId: id, tickets }: Match): Promise<void> {
  const [first, second] = tickets
  try {
    const player = await getPlayer(region, first!.player_id)
    const opponent = second
      ? sitterOf(await getPlayer(region, second.player_id))
      : sitterOf(await housePlayerFor(region, first!.go_rank), true)
    const both = [sitterOf(player), opponent] as const
    const isFirstBlack = drawLots()
    // Black's rules hold.
    const { board_size: size, rules } = isFirstBlack || !second ? first! : second
    await seat(
      region,
      roomsOf(region),
      { id, mode: 'RANKED', size, rules: parseGameRules(rules), estimate: 'DISABLED', byHand: false },
      ...(isFirstBlack ? both : ([both[1], both[0]] as const)),
    )
    if (!second) await keepHouseNetworks(region, id, first!.networks)
    for (const ticket of tickets) await tellOfTicket(region, { ...ticket, status: 'MATCHED', room_id: id })
  } catch (error) {
    // One of them has begun another game at this very moment.
    logFault('Opening a matched room', error)
    for (const ticket of tickets) await close(region, ticket, 'CANCELLED')
  }
}
