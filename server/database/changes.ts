import { readdirSync, readFileSync } from 'node:fs'
import { pause } from '#core/alarm.ts'
import { type Database, isTaken } from './database.ts'

export const changesFolder = new URL('../changes/', import.meta.url)

/** Older databases know some changes by these names. */
const earlierNames = {
  '2026-12-31-accounts.sql': '001-accounts.sql',
  '2026-12-31-client-errors.sql': '002-client-errors.sql',
  '2026-12-31-player-settings.sql': '003-player-settings.sql',
  '2026-12-31-sign-in.sql': '004-sign-in.sql',
  '130-coach-reviews.sql': '139-coach-reviews.sql',
  '131-coach-reviews.sql': '139-coach-reviews.sql',
}

/** The files of changes in the order of their numbers. */
export function changesIn(names: readonly string[]): string[] {
  const byNumber = new Map<string, string>()
  for (const name of names) {
    const [, number] = /^(\d{3})-[a-z0-9-]+\.sql$/.exec(name) ?? []
    if (!number) throw new Error(`server/changes/${name}: a change is named like 012-friends.sql`)
    const other = byNumber.get(number)
    if (other) throw new Error(`server/changes: ${other} and ${name} have the same number; give one of them a free one`)
    byNumber.set(number, name)
  }
  return [...byNumber.values()].sort()
}

/**
 * Makes the changes that these schemas have not seen yet. Each is kept by itself: together they would lock more and more
 * tables, in another order than the games that players of the version before are ending. All schemas have it before the
 * next one comes, since that version goes on moving accounts from one to another.
 */
export async function applyChanges(...databases: Database[]): Promise<void> {
  const names = changesIn(readdirSync(changesFolder))
  const made = new Map<Database, Set<string>>()
  for (const database of databases) made.set(database, await inTurn(database, () => changesMade(database)))
  for (const name of names) {
    for (const database of databases) {
      if (made.get(database)!.has(name)) continue
      await inTurn(database, async () => {
        // Another process may have been faster.
        if ((await database.query('select 1 from changes where name = $1', [name])).length > 0) return
        await database.query(readFileSync(new URL(name, changesFolder), 'utf8'))
        await database.query('insert into changes (name) values ($1)', [name])
      })
    }
  }
}

async function changesMade(database: Database): Promise<Set<string>> {
  await database.query(`create schema if not exists ${database.schema}`)
  await database.query(`create table if not exists changes (
    name text primary key,
    made_at timestamptz not null default now()
  )`)
  for (const [earlier, now] of Object.entries(earlierNames)) {
    await database.query('update changes set name = $2 where name = $1', [earlier, now])
  }
  return new Set((await database.query<{ name: string }>('select name from changes')).map(({ name }) => name))
}

/**
 * The database's own cleaning of a table gives way, but only to who waits for more than a second. Players don't have to
 * wait behind a lock of this kind, which is the cleaning's own.
 */
const endCleaning = `do $$
declare
  cleaned regclass;
begin
  set local lock_timeout = '1200ms';
  for cleaned in
    select relation from pg_locks join pg_class on pg_class.oid = relation
    where mode = 'ShareUpdateExclusiveLock' and relkind = 'r' and relnamespace = current_schema::regnamespace
  loop
    begin
      execute 'lock table ' || cleaned || ' in share update exclusive mode';
    exception when lock_not_available then -- Somebody else is at work there.
    end;
  end loop;
end
$$`

/**
 * Lets no other process change tables meanwhile. A backup reads a table for minutes, and whoever wants it for themselves
 * keeps all others waiting behind them: so each try is short. It also ends before the database would resolve a deadlock,
 * maybe by failing a player's request.
 */
async function inTurn<T>(database: Database, work: () => Promise<T>): Promise<T> {
  // Waiting for the lock itself would end with the patience for a query.
  const hold = () => database.query<{ held: boolean }>(`select pg_try_advisory_xact_lock(hashtext('changes')) as held`)
  for (;;) {
    try {
      return await database.transaction(async () => {
        while (!(await hold())[0]!.held) await pause(100)
        await database.query(`set local lock_timeout = '300ms'`)
        return work()
      }, true)
    } catch (error) {
      if (!isTaken(error)) throw error
      console.error('A change of the database waits: a table is in use for long, perhaps by a backup.')
      await pause(2000)
      await database.query(endCleaning)
    }
  }
}
