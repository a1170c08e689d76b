import { afterAll, beforeAll, expect, test } from 'vitest'
import { applyChanges } from '../database/changes.ts'
import type { Database, DatabaseServer } from '../database/database.ts'
import { openTestDatabase } from '../testing/database.ts'
import { moving, staying } from './belongings.ts'

/** A table that refers to another one, and what becomes of its row when that one's goes. */
interface Reference {
  readonly table: string
  readonly target: string
  readonly on_delete: string
}

let server: DatabaseServer
let database: Database
let references: readonly Reference[]
let named: readonly string[]
beforeAll(async () => {
  server = await openTestDatabase()
  database = server.schema('sg_main')
  await applyChanges(database)
  references = await database.query<Reference>(
    `select conrelid::regclass::text as table, confrelid::regclass::text as target, confdeltype as on_delete
     from pg_constraint where contype = 'f' and connamespace = 'sg_main'::regnamespace`,
  )
  const withColumn = await database.query<{ name: string }>(
    `select table_name as name from information_schema.columns where table_schema = 'sg_main' and column_name = 'player_id'`,
  )
  named = withColumn.map(({ name }) => name)
})
afterAll(() => server.close())

/** Tables that name players, or refer to one that does. */
function tablesOfPlayers(): string[] {
  const found = new Set(['players', ...named])
  for (let size = 0; size !== found.size; ) {
    size = found.size
    for (const { table, target } of references) if (found.has(target)) found.add(table)
  }
  return [...found].sort()
}

test('each table that belongs to players is named as moving with the account or staying', () => {
  const listed = [...Object.keys(moving), ...staying]
  const forgotten = tablesOfPlayers().filter((table) => !listed.includes(table))
  expect(
    forgotten,
    `Does what ${forgotten.join(' and ')} hold move with an account to another region?
Name each in server/leaving/belongings.ts: in "moving", with the rows that are the player's, when nobody else needs them
and they refer to nothing that stays; else in "staying".`,
  ).toEqual([])
  expect(listed.sort(), 'server/leaving/belongings.ts names a table twice, or one that does not exist').toEqual(
    tablesOfPlayers(),
  )
})

test('what moves refers only to what moved before it', () => {
  const order = Object.keys(moving)
  const broken = references
    .filter(({ table, target }) => order.includes(table) && table !== target)
    .filter(({ table, target }) => !order.slice(0, order.indexOf(table)).includes(target))
    .map(({ table, target }) => `${table} refers to ${target}`)
  expect(
    broken,
    `${broken.join(', ')}: in the other region that row is missing when this one arrives, and the move fails.
In server/leaving/belongings.ts put the table behind the one it refers to, or let both stay.`,
  ).toEqual([])
})

test('the rest of an account can be erased', () => {
  const holding = references
    .filter(({ target, on_delete }) => target === 'players' && !['c', 'n'].includes(on_delete))
    .map(({ table }) => table)
  expect(
    holding,
    `${holding.join(' and ')} would keep the row of a player who left from being erased.
Write "references players on delete cascade", or "on delete set null" where others still need the row.`,
  ).toEqual([])
})

test('no row is erased by reading all the rows that may refer to it', async () => {
  const unindexed = await database.query<{ place: string }>(
    `select conrelid::regclass || ' (' || string_agg(attname, ', ' order by position) || ')' as place
     from pg_constraint
     cross join unnest(conkey) with ordinality as key (number, position)
     join pg_attribute on attrelid = conrelid and attnum = number
     where contype = 'f' and connamespace = 'sg_main'::regnamespace and not exists (
       select 1 from pg_index where indrelid = conrelid and indpred is null
         and (indkey::smallint[])[0:cardinality(conkey) - 1] = conkey)
     group by pg_constraint.oid, conrelid order by 1`,
  )
  expect(
    unindexed.map(({ place }) => place),
    'Create an index on these columns: the database looks there whenever a row goes that they may refer to',
  ).toEqual([])
})
