import { isRecoverable, type Player } from '../players/players.ts'
import type { Region } from '../region.ts'

/** Why an account cannot move or be closed right now. */
export interface Blocker {
  readonly code: string
  readonly count?: number
  readonly availableAt?: Date
}

export const cooldownHours = 24
/** How long a region keeps what is left of an account that moved away. */
export const retentionHours = 24
const hour = 3_600_000

/** What keeps an account from moving to another region. */
export async function transferBlockers(region: Region, player: Player, target: Region | undefined): Promise<Blocker[]> {
  const blockers: Blocker[] = []
  if (!target || target === region) blockers.push({ code: 'TARGET_UNAVAILABLE' })
  if (player.state === 'TRANSFERRING') blockers.push({ code: 'TRANSFER_IN_PROGRESS' })
  const availableAt = new Date((player.arrived_at?.getTime() ?? 0) + cooldownHours * hour)
  if (availableAt > new Date()) blockers.push({ code: 'COOLDOWN', availableAt })
  if (!(await isRecoverable(region, player))) blockers.push({ code: 'ACCOUNT_NOT_RECOVERABLE' })
  return [...blockers, ...(await gameBlockers(region, player))]
}

/** Somebody waits for the player's next move, or is about to be found. */
export async function gameBlockers({ database }: Region, { id }: Player): Promise<Blocker[]> {
  const [busy] = await database.query<{ plays: boolean; visits: boolean; searches: boolean }>(
    `select exists (
         select 1 from room_seats join room_seats as other using (room_id)
         where room_seats.player_id = $1 and room_seats.is_open and other.player_id <> $1
       ) as plays,
       exists (
         select 1 from room_seats join rooms on rooms.id = room_id
         where player_id = $1 and is_open and host is not null
       ) as visits,
       exists (select 1 from match_tickets where player_id = $1 and status = 'QUEUED') as searches`,
    [id],
  )
  return [
    ...(busy?.plays ? [{ code: 'ACTIVE_GAME' }] : []),
    ...(busy?.visits ? [{ code: 'REMOTE_ROOM' }] : []),
    ...(busy?.searches ? [{ code: 'IN_MATCH_QUEUE' }] : []),
  ]
}

/** What keeps an account from being deleted. */
export function deletionBlockers(player: Player): Blocker[] {
  const isMoving = player.state === 'TRANSFERRING' || player.state === 'MOVED'
  return isMoving ? [{ code: 'TRANSFER_IN_PROGRESS' }] : []
}
