import { readdirSync, readFileSync } from 'node:fs'
import type { Database } from './database.ts'

const folder = new URL('../changes/', import.meta.url)

/** Makes the changes that this schema has not seen yet. Processes that start together wait for each other. */
export async function applyChanges(database: Database): Promise<void> {
  const names = readdirSync(folder)
    .filter((name) => name.endsWith('.sql'))
    .sort()
  await database.transaction(async () => {
    await database.hold('changes')
    await database.query(`create schema if not exists ${database.schema}`)
    await database.query(`create table if not exists changes (
      name text primary key,
      made_at timestamptz not null default now()
    )`)
    const made = new Set((await database.query<{ name: string }>('select name from changes')).map(({ name }) => name))
    for (const name of names) {
      if (made.has(name)) continue
      await database.query(readFileSync(new URL(name, folder), 'utf8'))
      await database.query('insert into changes (name) values ($1)', [name])
    }
  })
}
