import { retentionHours } from './accounts/blockers.ts'
import { retentionDays } from './accounts/deletion.ts'
import { logFault } from './log.ts'
import type { Region } from './region.ts'

const everyMs = 3_600_000

/** What has had its time, by table. */
const outdated: Readonly<Record<string, string>> = {
  players: `(state = 'DELETED' and closed_at < now() - interval '${retentionDays} days')
    or (state = 'MOVED' and closed_at < now() - interval '${retentionHours} hours')`,
  sessions: 'expires_at < now()',
  limits: 'resets_at < now()',
  mail_codes: 'expires_at < now()',
  provider_nonces: 'expires_at < now()',
  arrivals: 'expires_at < now()',
  client_errors: `received_at < now() - interval '90 days'`,
  practice_sessions: 'expires_at < now()',
  daily_editions: 'day < current_date - 30',
  daily_progress: 'day < current_date - 400',
  commands: `made_at < now() - interval '30 days'`,
  transfers: `phase in ('DONE', 'FAILED') and requested_at < now() - interval '7 days'`,
}

export async function cleanUp({ database }: Region): Promise<void> {
  for (const [table, condition] of Object.entries(outdated)) {
    await database.query(`delete from ${table} where ${condition}`)
  }
}

/** Cleans up now and every hour, until the returned function is called. */
export function keepClean(region: Region): () => void {
  const clean = () => {
    cleanUp(region).catch((error: unknown) => logFault(`Cleaning up ${region.id}`, error))
  }
  clean()
  const timer = setInterval(clean, everyMs)
  return () => clearInterval(timer)
}
