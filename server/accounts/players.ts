/*
 * Reads single rows of `players`, by id or by address, and hands them on as the database gives
 * them, which is why the fields carry the names of columns.
 */
import type { Region } from '../region.ts'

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
  readonly profile_version: number
  readonly go_rank: string | null
  readonly rating_val: number
  readonly rank_version: number
  readonly tier: string
  readonly internal_tester: boolean
  readonly internal_capabilities: readonly string[]
}

export async function findPlayer(region: Region, id: string): Promise<Player | undefined> {
  const [player] = await region.database.query<Player>('select * from players where id = $1', [id])
  return player
}

export async function findPlayerByEmail(region: Region, email: string): Promise<Player | undefined> {
  const [player] = await region.database.query<Player>('select * from players where lower(email) = lower($1)', [email])
  return player
}
