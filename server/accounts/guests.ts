import { ulid } from '#core/ids.ts'
import type { Client } from '../context.ts'
import { signToken } from '../players/tokens.ts'
import type { Region } from '../region.ts'

const guestDays = 30

/** A pass for this installation. The same installation stays the same guest and keeps what it did. */
export async function issueGuestToken(region: Region, client: Client, installId: string) {
  const [guest] = await region.database.query<{ id: string }>(
    `insert into players (id, kind, install_id, device_id) values ($1, 'GUEST', $2, $3)
     on conflict (install_id) do update set device_id = excluded.device_id, seen_at = now() returning id`,
    [ulid(), installId, client.deviceId ?? null],
  )
  const expiresAt = new Date(Date.now() + guestDays * 86_400_000)
  const exp = Math.floor(expiresAt.getTime() / 1000)
  return {
    guestToken: await signToken({ kind: 'guest', sub: guest!.id, exp }, region.keys.access),
    guestId: guest!.id,
    expiresAt,
  }
}
