import { businessDay } from '../business-day/business-day.ts'
import type { Region } from '../region.ts'

export interface Wallet {
  readonly balance: number
  readonly version: number
  readonly protection_cards: number
}

/** A line of the ledger: why there are more coins, or fewer. */
export interface Entry {
  /** Stands for what was done or bought; each is paid or charged once. */
  readonly key: string
  readonly delta: number
  readonly type: 'REWARD' | 'PURCHASE'
  readonly sourceRef: string
  readonly reason?: string
}

/** Opens the wallet if there is none. Nobody else changes it until the transaction around this ends. */
export async function lockWallet({ database }: Region, playerId: string): Promise<Wallet> {
  const [wallet] = await database.query<Wallet>(
    `insert into gold_wallets (player_id) values ($1)
     on conflict (player_id) do update set player_id = excluded.player_id returning *`,
    [playerId],
  )
  return wallet!
}

/** Changes the balance and says why. The wallet has to be locked. */
export async function enter({ database }: Region, playerId: string, entry: Entry): Promise<Wallet> {
  const { key, delta, type, sourceRef, reason = null } = entry
  const [wallet] = await database.query<Wallet>(
    `with wallet as (
       update gold_wallets set balance = balance + $2::int, version = version + 1 where player_id = $1 returning *
     ), line as (
       insert into gold_entries (player_id, version, key, delta, entry_type, source_ref, reason, day)
       select player_id, version, $3, $2::int, $4, $5, $6, $7 from wallet
     )
     select * from wallet`,
    [playerId, delta, key, type, sourceRef, reason, businessDay().date],
  )
  return wallet!
}

export async function isEntered({ database }: Region, playerId: string, key: string): Promise<boolean> {
  const rows = await database.query('select 1 from gold_entries where player_id = $1 and key = $2', [playerId, key])
  return rows.length > 0
}
