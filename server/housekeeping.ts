import { leaveAnalyses, workOnAnalyses } from './analysis/analysis.ts'
import { retentionHours } from './leaving/blockers.ts'
import { retentionDays } from './leaving/deletion.ts'
import { resumeTransfers } from './leaving/move.ts'
import { logFault } from './log.ts'
import { notificationDays } from './notifications/notifications.ts'
import { keepRaces } from './ranks/titles/races.ts'
import { inAll, type Region } from './region.ts'

const minute = 60_000

/** What has had its time, by table. */
const outdated: Readonly<Record<string, string | ((region: Region) => string)>> = {
  players: `(state = 'DELETED' and closed_at < now() - interval '${retentionDays} days')
    or (state = 'MOVED' and closed_at < now() - interval '${retentionHours} hours')
    or (state = 'VISITOR' and closed_at < now() - interval '35 days'
      and not exists (select 1 from opponent_feedback where player_id = players.id and opponent_feedback.kind = 'REPORT'))
    or (kind = 'GUEST' and seen_at < now() - interval '180 days')`,
  sessions: 'expires_at < now()',
  limits: 'resets_at < now()',
  mail_codes: 'expires_at < now()',
  provider_nonces: 'expires_at < now()',
  arrivals: 'expires_at < now()',
  app_handoffs: 'expires_at < now()',
  client_errors: `received_at < now() - interval '90 days'`,
  practice_sessions: 'expires_at < now()',
  resource_uses: 'day < current_date - 7',
  // Solutions that could not be sent come much later.
  ladder_sessions: `started_at < now() - interval '90 days'`,
  daily_editions: 'day < current_date - 30',
  daily_handed: 'day < current_date - 30',
  daily_progress: 'day < current_date - 400',
  room_events: `room_id in (select id from rooms where closed_at < now() - interval '1 day')`,
  // A game that was reported is kept for whoever looks into it. The report follows the account that it speaks of.
  rooms: (region) => `closed_at < now() - interval '30 days' and (closed_at < now() - interval '1 year'
    or not exists (
      select 1 from ${inAll(region, (schema) => `select room_id, kind from ${schema}.opponent_feedback`)} as feedback
      where room_id = rooms.id and kind = 'REPORT'))`,
  room_processes: `beat_at < now() - interval '1 day'`,
  match_tickets: `closed_at < now() - interval '7 days'`,
  analysis_looks: `analysis_id not in (select id from game_analyses where status in ('QUEUED', 'RUNNING'))`,
  game_shares: 'expires_at < now()',
  notifications: `made_at < now() - interval '${notificationDays} days'`,
  portrait_uploads: 'expires_at < now()',
  // Boards of the last days may still show one that its player has changed.
  portraits: `made_at < now() - interval '7 days' and not exists (
    select 1 from players where players.id = player_id and avatar_url = '/api/portraits/' || portraits.id)`,
  gold_quotes: `expires_at < now() - interval '30 days'`,
  commands: `made_at < now() - interval '30 days'`,
  transfers: `phase in ('DONE', 'FAILED') and requested_at < now() - interval '7 days'`,
}

/** The database gives up on what takes it too long, and the next time there would be even more to do. */
const mostAtOnce = 10_000

export async function cleanUp(region: Region): Promise<void> {
  for (const table of Object.keys(outdated)) {
    await eraseOutdated(region, table).catch((error: unknown) => logFault(`Cleaning up ${region.id}.${table}`, error))
  }
}

async function eraseOutdated(region: Region, table: string): Promise<void> {
  const { database } = region
  const rule = outdated[table]!
  const condition = typeof rule === 'string' ? rule : rule(region)
  for (let erased = mostAtOnce; erased === mostAtOnce; ) {
    const rows = await database.query(
      `delete from ${table} where ctid = any(array(select ctid from ${table} where ${condition} limit $1)) returning 1`,
      [mostAtOnce],
    )
    erased = rows.length
  }
}

/** Keeps a region in order until the returned function is called. */
export function keepInOrder(region: Region): () => Promise<void> {
  const stops = [
    repeat(60 * minute, `Cleaning up ${region.id}`, () => cleanUp(region)),
    // Those of any process: the one that began a move may be gone.
    repeat(minute, `Moving accounts from ${region.id}`, () => resumeTransfers(region)),
    repeat(60 * minute, `Counting the races of ${region.id}`, () => keepRaces(region)),
    repeat(minute, `Analysing games of ${region.id}`, () => workOnAnalyses(region)),
  ]
  return () => {
    for (const stop of stops) stop()
    return leaveAnalyses(region).catch((error: unknown) => logFault(`Leaving the analyses of ${region.id}`, error))
  }
}

/** Does it now and again and again. */
function repeat(everyMs: number, what: string, work: () => Promise<void>): () => void {
  const run = () => {
    work().catch((error: unknown) => logFault(what, error))
  }
  run()
  const timer = setInterval(run, everyMs)
  return () => clearInterval(timer)
}
