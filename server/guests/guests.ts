import { ulid } from '#core/ids.ts'
import type { Context } from '../context.ts'
import { copyBelongings } from '../leaving/move.ts'
import { passDoorFrom } from '../players/limits.ts'
import { readToken, signToken } from '../players/tokens.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'

const guestDays = 30

interface PassRequest {
  readonly installId: string
  readonly guestToken?: string | null
}

export const mutations = {
  /** A pass for this installation. The same installation stays the same guest and keeps what it did, in every region. */
  async issueGuestToken({ input: { installId, guestToken } }: { input: PassRequest }, { region, client }: Context) {
    if (!/^[\w-]{16,64}$/.test(installId)) {
      throw new Refusal('INVALID_INSTALL_ID', 'This installation has no proper id')
    }
    await passDoorFrom(region, 'guest', client)
    const { database } = region
    const guest = await database.transaction(async () => {
      // Asked in two regions at the same moment, it would become two guests.
      await database.hold(`guest ${installId}`)
      await fetchFromOthers(region, installId)
      const [row] = await database.query<{ id: string }>(
        `insert into players (id, kind, install_id, device_id) values ($1, 'GUEST', $2, $3)
         on conflict (install_id) do update set device_id = excluded.device_id, seen_at = now() returning id`,
        [(await forgottenGuest(region, guestToken)) ?? ulid(), installId, client.deviceId ?? null],
      )
      return row!
    })
    const expiresAt = new Date(Date.now() + guestDays * 86_400_000)
    const exp = Math.floor(expiresAt.getTime() / 1000)
    return {
      guestToken: await signToken({ kind: 'guest', sub: guest.id, exp }, region.keys.access),
      guestId: guest.id,
      expiresAt,
    }
  },
}

/**
 * The id of a guest whom no region knows any more, as after a long absence. Their device still keeps what they did, by
 * this id. One who has got an account is known: whoever is a guest on that device now is somebody else.
 */
async function forgottenGuest({ all }: Region, token: string | null | undefined): Promise<string | undefined> {
  if (!token) return undefined
  const read = await Promise.all(all.map(({ keys }) => readToken(token, keys.access)))
  const id = read.find((each) => each && each.fault !== 'foreign' && each.claims.kind === 'guest')?.claims.sub
  if (!id) return undefined
  const known = await Promise.all(
    all.map(({ database }) => database.query('select 1 from players where id = $1', [id])),
  )
  return known.flat().length === 0 ? id : undefined
}

/** Who has chosen another region comes along with all that is theirs. */
async function fetchFromOthers(region: Region, installId: string): Promise<void> {
  const { schema } = region.database
  for (const other of region.all) {
    if (other === region) continue
    const { database } = other
    await database.transaction(async () => {
      const [guest] = await database.query<{ id: string }>(
        `select id from players where install_id = $1
           and not exists (select 1 from ${schema}.players where install_id = $1) for update`,
        [installId],
      )
      if (!guest) return
      await copyBelongings(other, region, guest.id)
      await database.query('delete from players where id = $1', [guest.id])
    })
  }
}
