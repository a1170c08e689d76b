import { parseGameRules } from '#core/go/rules.ts'
import { ulid } from '#core/ids.ts'
import { logFault } from '../../log.ts'
import { getPlayer } from '../../players/players.ts'
import type { Region } from '../../region.ts'
import { roomsOf } from '../all.ts'
import { close, findOpponents, isGone, pairUp, type Ticket, tellOfTicket, waitingTickets } from '../matchmaker.ts'
import { drawLots, seat, sitterOf, stopWaiting } from '../seating.ts'
import { introduce, leaveFor } from './homes.ts'

/** Who has found nobody at home for so long meets somebody of another region who waits too. */
const homeMs = 10_000

interface Waiting extends Ticket {
  readonly region: Region
}

type Pair = readonly [Waiting, Waiting]

/** Pairs players of different regions. Whoever can have an opponent at home is left to that. */
export function pairAcross(tickets: readonly Waiting[], now: number): Pair[] {
  const regions = [...new Set(tickets.map(({ region }) => region))]
  const atHome = regions.flatMap((region) =>
    pairUp(
      tickets.filter((ticket) => ticket.region === region),
      now,
    ).flat(),
  )
  const pairs = pairUp(
    tickets.filter((ticket) => !atHome.includes(ticket)),
    now,
  )
  return pairs.filter(([first, second]) => first.region !== second.region && now - first.queued_at.getTime() >= homeMs)
}

/** Makes all matches that can be made now: with somebody from elsewhere rather than with one of the server's own players. */
export async function findOpponentsAnywhere(region: Region): Promise<void> {
  if (await mayMeetAcross(region)) {
    for (const match of await matchAcross(region)) await begin(match)
  }
  await findOpponents(region)
}

/** Most of the time nobody waits, or nobody long enough: that is seen without holding anybody up. */
async function mayMeetAcross({ database, all }: Region): Promise<boolean> {
  if (all.length < 2) return false
  const queues = all.map((region) => {
    const { schema } = region.database
    return `(select '${schema}' as region, min(queued_at) as since from ${schema}.match_tickets where status = 'QUEUED')`
  })
  const [found] = await database.query<{ regions: number; is_long: boolean }>(
    `select count(since)::integer as regions, coalesce(min(since) <= $1, false) as is_long
     from (${queues.join(' union all ')}) as queues`,
    [new Date(Date.now() - homeMs)],
  )
  return found!.regions > 1 && found!.is_long
}

interface Match {
  readonly roomId: string
  readonly pair: Pair
}

/** Holds the queues of all regions, always in the same order: nobody is matched twice, and nobody waits for the other. */
function matchAcross({ database, all }: Region): Promise<readonly Match[]> {
  return database.transaction(async () => {
    const regions = [...all].sort((a, b) => (a.id < b.id ? -1 : 1))
    for (const region of regions) await region.database.hold(`${region.database.schema}:matches`)
    const tickets: Waiting[] = []
    for (const region of regions) {
      const queued = await region.database.query<Ticket>(
        `${waitingTickets} and expires_at > now() and not ${isGone} order by queued_at for update`,
      )
      tickets.push(...queued.map((ticket) => ({ ...ticket, region })))
    }
    const matches = pairAcross(tickets, Date.now()).map((pair) => ({ roomId: ulid(), pair }))
    for (const { roomId, pair } of matches) {
      for (const { id, region } of pair) {
        await region.database.query(
          `update match_tickets set status = 'MATCHED', room_id = $2, closed_at = now() where id = $1`,
          [id, roomId],
        )
      }
    }
    return matches
  })
}

/** Opens the room where the one who has waited longer is at home. */
async function begin({ roomId: id, pair }: Match): Promise<void> {
  const [host, guest] = pair
  try {
    const [player, visitor] = [
      await getPlayer(host.region, host.player_id),
      await getPlayer(guest.region, guest.player_id),
    ]
    await stopWaiting(host.region, roomsOf(host.region), player.id)
    await stopWaiting(guest.region, roomsOf(guest.region), visitor.id)
    const both = [
      { ...sitterOf(player), home: host.region.id },
      { ...sitterOf(visitor), home: guest.region.id },
    ] as const
    const isHostBlack = drawLots()
    await host.region.database.transaction(async () => {
      await introduce(host.region, visitor)
      await introduce(guest.region, player)
      await leaveFor(host.region, guest.region, visitor.id, id)
      await seat(
        host.region,
        roomsOf(host.region),
        {
          id,
          mode: 'RANKED',
          size: host.board_size,
          rules: parseGameRules((isHostBlack ? host : guest).rules),
          estimate: 'DISABLED',
          byHand: false,
        },
        ...(isHostBlack ? both : ([both[1], both[0]] as const)),
      )
    })
    for (const ticket of pair) await tellOfTicket(ticket.region, { ...ticket, status: 'MATCHED', room_id: id })
  } catch (error) {
    // One of them has begun another game at this very moment.
    logFault('Opening a room for two regions', error)
    for (const ticket of pair) await close(ticket.region, ticket, 'CANCELLED')
  }
}
