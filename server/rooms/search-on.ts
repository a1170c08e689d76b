import type { Region } from '../region.ts'
import type { Room } from './game/room.ts'

/** So long an opponent is looked for. */
export const searchSeconds = 180

/** Who was there in vain, because the opponent never came, goes on searching as if nothing had been found. */
export async function searchOn({ database }: Region, { id, end, seats }: Room): Promise<void> {
  if (end?.reason !== 'WAITING_TIMEOUT') return
  await database.query(
    `update match_tickets set status = 'QUEUED', room_id = null, closed_at = null,
       expires_at = now() + make_interval(secs => $3)
     where room_id = $1 and player_id = any($2::text[]) and status = 'MATCHED'
       and not exists (select 1 from match_tickets as other
         where other.player_id = match_tickets.player_id and other.status = 'QUEUED')`,
    [id, seats.flatMap((seat) => (/READY$/.test(seat.readiness) ? seat.playerId : [])), searchSeconds],
  )
}
