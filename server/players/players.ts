import { ulid } from '#core/ids.ts'
import { type Context, signedIn } from '../context.ts'
import { isDuplicate } from '../database/database.ts'
import { Refusal } from '../refusal.ts'
import { inAll, type Region } from '../region.ts'

/** A row of the table `players`. */
export interface Player {
  readonly id: string
  readonly kind: 'GUEST' | 'FULL'
  readonly state: string
  readonly email: string | null
  readonly email_verified_at: Date | null
  readonly password_hash: string | null
  readonly display_name: string | null
  readonly biography: string | null
  readonly preferred_language: string | null
  readonly avatar_url: string | null
  /** The award whose title stands beside the name. */
  readonly worn_award: string | null
  readonly profile_version: number
  readonly go_rank: string | null
  readonly rating_val: number
  readonly rank_version: number
  readonly rated_games: number
  readonly tier: string
  readonly internal_tester: boolean
  readonly internal_capabilities: readonly string[]
  readonly created_at: Date
  readonly arrived_at: Date | null
}

/** A player who must be there: their session was just checked. */
export async function getPlayer(region: Region, id: string): Promise<Player> {
  return orGone(await region.database.query<Player>('select * from players where id = $1', [id]))
}

/** The player who asks, with an account. */
export const playerOf = (context: Context): Promise<Player> => getPlayer(context.region, signedIn(context).id)

/** The player as they are now. Nobody else changes them before the transaction around this ends. */
export async function lockPlayer(region: Region, id: string): Promise<Player> {
  return orGone(await region.database.query<Player>('select * from players where id = $1 for update', [id]))
}

function orGone([player]: readonly Player[]): Player {
  if (player) return player
  throw new Refusal('ACCOUNT_DELETED', 'This account is gone', { httpStatus: 401 })
}

/**
 * What two spellings of one address have in common. Not left to the database, which takes more letters for the same
 * than limits and codes do ("İ" for "i"), so that a stranger's address could pass for a player's.
 */
export const addressKey = (email: string) => email.trim().toLowerCase()

/** The same for a column of the database: first the letters of English, whose small ones differ between its languages. */
export const emailKey = 'lower(lower(email collate "C") collate "default")'

export async function findPlayerByEmail(region: Region, email: string): Promise<Player | undefined> {
  const key = addressKey(email)
  const [player] = await region.database.query<Player>(`select * from players where ${emailKey} = $1`, [key])
  return player
}

/** The region, other than this one, where the address has an account. */
export async function findOtherRegion(region: Region, email: string): Promise<Region | undefined> {
  for (const other of region.all) {
    if (other === region) continue
    const { schema } = other.database
    const found = await region.database.query(`select 1 from ${schema}.players where ${emailKey} = $1`, [
      addressKey(email),
    ])
    if (found.length > 0) return other
  }
  return undefined
}

/**
 * Where an account is now, whichever region its player was met in. The server's own players are everywhere, an erased
 * account is nowhere.
 */
export async function findHome(region: Region, playerId: string): Promise<Region | undefined> {
  const homes = inAll(
    region,
    (schema) =>
      `select '${schema}' as schema from ${schema}.players where id = $1 and state not in ('MOVED', 'VISITOR')`,
  )
  const [home] = await region.database.query<{ schema: string }>(
    `select schema from ${homes} as homes order by schema <> $2 limit 1`,
    [playerId, region.database.schema],
  )
  return home && region.all.find(({ database }) => database.schema === home.schema)
}

/** True when the player can win the account back: by a confirmed address or another provider. */
export async function isRecoverable(region: Region, player: Player): Promise<boolean> {
  if (player.email_verified_at) return true
  const identities = await region.database.query('select 1 from identities where player_id = $1 limit 1', [player.id])
  return identities.length > 0
}

export interface NewAccount {
  readonly email?: string
  readonly emailVerified: boolean
  readonly passwordHash?: string
  readonly displayName?: string
}

/** Makes an account. The guest who asks for it becomes its owner, so that what the guest did is theirs. */
export async function createAccount(region: Region, account: NewAccount, guestId?: string): Promise<Player> {
  const { database } = region
  const { email, emailVerified, passwordHash, displayName } = account
  const values = [email ?? null, emailVerified, passwordHash ?? null, displayName ?? null]
  try {
    return await database.transaction(async () => {
      // Two regions must not take the same address at the same moment.
      if (email) await database.hold(addressKey(email))
      if (email && (await findOtherRegion(region, email))) {
        throw new Refusal('ACCOUNT_EXISTS_IN_ANOTHER_REGION', 'This email has an account in another region', {
          httpStatus: 409,
        })
      }
      const [guest] = await database.query<Player>(
        `update players set kind = 'FULL', install_id = null, email = $1,
           email_verified_at = case when $2 then now() end, password_hash = $3, display_name = $4, created_at = now()
         where id = $5 and kind = 'GUEST' -- A registration at the same moment may have been faster.
         returning *`,
        [...values, guestId ?? null],
      )
      if (guest) return guest
      const [player] = await database.query<Player>(
        `insert into players (kind, email, email_verified_at, password_hash, display_name, id)
         values ('FULL', $1, case when $2 then now() end, $3, $4, $5) returning *`,
        [...values, ulid()],
      )
      return player!
    })
  } catch (error) {
    if (isDuplicate(error, 'players_email')) throw emailTaken()
    throw error
  }
}

export const emailTaken = () => new Refusal('EMAIL_ALREADY_REGISTERED', 'Email already registered', { httpStatus: 409 })

/** Notes that the address is the player's own. Whoever invited them is told of an invited friend from now on. */
export async function confirmEmail(region: Region, id: string): Promise<void> {
  await region.database.query(
    'update players set email_verified_at = coalesce(email_verified_at, now()) where id = $1',
    [id],
  )
  await region.database.query(
    `update invites set status = 'ACTIVATED', activated_at = now() where invitee_id = $1 and status = 'BOUND'`,
    [id],
  )
}
