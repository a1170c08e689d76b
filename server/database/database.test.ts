import fs, { mkdtempSync, symlinkSync } from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import path from 'node:path'
import pg from 'pg'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { pause } from '#core/alarm.ts'
import { emptyFiles, openTestDatabase } from '../testing/database.ts'
import { applyChanges, changesIn } from './changes.ts'
import { type Database, type DatabaseServer, isDuplicate, isUnkeepable } from './database.ts'
import { openEmbedded } from './embedded.ts'

const kinds: [string, () => Promise<DatabaseServer>][] = [['embedded', () => openTestDatabase('')]]
if (process.env.TEST_DATABASE_URL) kinds.push(['PostgreSQL', openTestDatabase])

test('a folder has one database at a time, whichever way leads there', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'kaloran-'))
  const link = `${folder}-link`
  symlinkSync(folder, link, 'junction')
  const first = await openEmbedded(folder, await emptyFiles())
  await first.schema('public').query('create table stones (point text)')
  for (const way of [folder, link]) await expect(openEmbedded(way)).rejects.toThrow('Another server uses')
  await first.close()
  const second = await openEmbedded(link)
  expect(await second.schema('public').query('select point from stones')).toEqual([])
  await second.close()
})

test('a change in a folder is on the disk before its answer, as a power cut asks for', async () => {
  const files = await emptyFiles()
  const written = vi.spyOn(fs, 'fsyncSync')
  syncBuiltinESMExports()
  const server = await openEmbedded(mkdtempSync(path.join(tmpdir(), 'kaloran-')), files)
  // A new database has almost a thousand files.
  expect(written.mock.calls.length).toBeGreaterThan(900)
  const database = server.schema('public')
  await database.query('create table stones (point text)')
  written.mockClear()
  await database.query("insert into stones values ('D4')")
  expect(written).toHaveBeenCalledOnce()
  // Windows writes no folders down when asked.
  written.mockImplementation((file) => {
    if (fs.fstatSync(file).isDirectory()) throw Object.assign(new Error('Not permitted'), { code: 'EPERM' })
  })
  await database.query('checkpoint')
  written.mockRestore()
  syncBuiltinESMExports()
  await server.close()
})

test('an embedded database gives back the room of what is gone', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  const server = await openTestDatabase('')
  const database = server.schema('public')
  const full = "insert into stones select repeat('D4', 500) from generate_series(1, 2000)"
  const size = async () =>
    (await database.query<{ size: number }>("select pg_relation_size('stones') as size"))[0]!.size
  await database.query(`create table stones (point text); ${full}`)
  const before = await size()
  await database.query('delete from stones')
  // It may have counted nothing yet when it looks for the first time.
  while ((await size()) > before / 2) {
    vi.advanceTimersByTime(5 * 60_000)
    await pause(50)
  }
  vi.useRealTimers()
  await server.close()
})

describe.each(kinds)('%s', (_, open) => {
  let server: DatabaseServer
  let database: Database
  beforeAll(async () => {
    server = await open()
    database = server.schema('one')
    await database.query('create schema one')
    await database.query('create table stones (point text primary key, big bigint, seen timestamptz, more jsonb)')
  })
  afterAll(() => server.close())

  const points = async () =>
    (await database.query<{ point: string }>('select point from stones')).map((row) => row.point)

  test('values keep their types', async () => {
    const row = { point: 'Q16', big: 2 ** 40, seen: new Date('2026-01-02T03:04:05.678Z'), more: [1, { a: null }] }
    const values = [row.point, row.big, row.seen, JSON.stringify(row.more)]
    expect(await database.query('insert into stones values ($1, $2, $3, $4) returning *', values)).toEqual([row])
    const again = database.query('insert into stones (point) values ($1)', ['Q16'])
    await expect(again).rejects.toSatisfy((error) => isDuplicate(error, 'stones_pkey') && !isDuplicate(error, 'other'))
    await database.query('delete from stones')
  })

  test.each([
    ['a zero character', 'point', 'Q\u0000'],
    ['a huge number', 'big', '9999999999999999999'],
    ['no time', 'seen', 'tomorrowish'],
  ])('%s is told apart from faults of ours', async (_, column, value) => {
    await expect(database.query(`select 1 from stones where ${column} = $1`, [value])).rejects.toSatisfy(isUnkeepable)
  })

  test('no text that it refuses can end it', async () => {
    const lastWords = '2027-01-02 12:03:01.797 UTC [42] PANIC:  No space left on device'
    for (const text of [lastWords, `A\n${lastWords}`]) {
      await expect(database.query('select $1::jsonb', [text])).rejects.toThrow('json')
      await expect(database.query(`select '${text}'::integer`)).rejects.toThrow('integer')
    }
    expect(await database.query('select 1 as well')).toEqual([{ well: 1 }])
  })

  test('a text means the tables of its schema, as they are now', async () => {
    const other = server.schema('three')
    await other.query('create schema three; create table marks (point text, color text)')
    await database.query('create table marks (color text)')
    const read = (schema: Database) => schema.query('select * from marks where color = $1', ['red'])
    await other.query('insert into marks values ($1, $2)', ['C3', 'red'])
    await database.query('insert into marks values ($1)', ['red'])
    expect([await read(database), await read(other)]).toEqual([[{ color: 'red' }], [{ point: 'C3', color: 'red' }]])
    await database.query('alter table marks add column size integer')
    expect(await read(database)).toEqual([{ color: 'red', size: null }])
  })

  test('a transaction is all or nothing, and queries from outside wait or see nothing of it', async () => {
    const place = (point: string) => database.query('insert into stones (point) values ($1)', [point])
    const failing = database.transaction(async () => {
      await Promise.all([place('A1'), place('B2')])
      await database.transaction(() => place('C3'))
      throw new Error('no')
    })
    const outside = points()
    await expect(failing).rejects.toThrow('no')
    expect(await outside).toEqual([])
    await Promise.all(['D4', 'E5', 'F6'].map((point) => database.transaction(() => place(point))))
    expect((await points()).sort()).toEqual(['D4', 'E5', 'F6'])
  })

  test('a transaction takes in what is done to other schemas meanwhile, each text on its own tables', async () => {
    const other = server.schema('four')
    await other.query('create schema four; create table stones (color text, point text primary key)')
    const place = (schema: Database, point: string) =>
      schema.query('insert into stones (point) values ($1) returning *', [point])
    const both = (last: () => void) =>
      database.transaction(async () => {
        const rows = [await place(database, 'G7'), await other.transaction(() => place(other, 'H8'))]
        rows.push(await place(database, 'J9'))
        last()
        return rows.map(([row]) => Object.keys(row as object).length)
      })
    const failing = both(() => {
      throw new Error('no')
    })
    await expect(failing).rejects.toThrow('no')
    expect([await other.query('select * from stones'), await points()]).toEqual([
      [],
      expect.not.arrayContaining(['G7']),
    ])
    expect(await both(() => {})).toEqual([4, 2, 4])
    expect(await other.query('select * from stones')).toEqual([{ color: null, point: 'H8' }])
    expect(await points()).toEqual(expect.arrayContaining(['G7', 'J9']))
  })

  test('notices go out with the commit, to their own schema', async () => {
    const heard: string[] = []
    await database.listen('events', { heard: (payload) => heard.push(payload), missed: () => {} })
    await server.schema('two').notify('events', 'elsewhere')
    await database
      .transaction(async () => {
        await database.notify('events', 'undone')
        throw new Error('no')
      })
      .catch(() => undefined)
    await database.notify('events', 'done')
    await expect.poll(() => heard).not.toEqual([])
    expect(heard).toEqual(['done'])
  })

  test('processes that start together make each change once', async () => {
    await Promise.all(Array.from({ length: 4 }, () => applyChanges(server.schema('two'))))
    const [{ count } = {}] = await server
      .schema('two')
      .query<{ count?: number }>('select count(*) as count from changes')
    expect(count).toBeGreaterThan(3)
  })
  test('a database from before the changes were numbered goes on', async () => {
    const old = server.schema('three')
    await applyChanges(old)
    await old.query("update changes set name = '2026-12-31-' || substr(name, 5) where name < '005'")
    await old.query(`insert into players (id, kind) values ('kept', 'FULL')`)
    await applyChanges(old)
    const names = await old.query<{ name: string }>('select name from changes order by name')
    expect(names.slice(0, 2)).toEqual([{ name: '001-accounts.sql' }, { name: '002-client-errors.sql' }])
    expect(await old.query('select id from players')).toEqual([{ id: 'kept' }])
  })
})

test.runIf(process.env.TEST_DATABASE_URL)('a change of the tables may take longer than a query', async () => {
  const server = await openTestDatabase()
  const database = server.schema('public')
  const answer = await database.transaction(() => database.query(`select 'made' as change from pg_sleep(13)`), true)
  expect(answer).toEqual([{ change: 'made' }])
  await server.close()
})

test.runIf(process.env.TEST_DATABASE_URL)('a change waits for a backup, and nobody waits behind it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const server = await openTestDatabase()
  const database = server.schema('one')
  await applyChanges(database)
  await database.query(`delete from changes where name = '190-addresses.sql'`)
  const backup = database.transaction(() => database.query('select count(*), pg_sleep(3) from players'))
  await pause(200)
  let isMade = false
  const change = applyChanges(database).then(() => {
    isMade = true
  })
  const waits: number[] = []
  while (!isMade) {
    const asked = performance.now()
    await database.query('select from players')
    waits.push(performance.now() - asked)
    await pause(20)
  }
  await Promise.all([backup, change])
  // It has tried meanwhile.
  expect(Math.max(...waits)).toBeGreaterThan(200)
  expect(Math.max(...waits)).toBeLessThan(1500)
  await server.close()
  vi.restoreAllMocks()
})

test.each([
  [['012-friends.sql', '012-titles.sql'], 'same number'],
  [['2027-01-01-friends.sql'], 'named like'],
])('refuses the changes %j', (names, why) => {
  expect(() => changesIn(names)).toThrow(why)
})

describe.runIf(process.env.TEST_DATABASE_URL)('whoever listens', () => {
  const heard: string[] = []
  let server: DatabaseServer
  let database: Database
  beforeEach(async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    heard.length = 0
    server = await openTestDatabase()
    database = server.schema('public')
    await database.listen('events', { heard: (payload) => heard.push(payload), missed: () => heard.push('missed') })
    await database.query(`select pg_terminate_backend(pid) from pg_stat_activity where query = 'listen public_events'`)
  })
  afterEach(async () => {
    await server.close()
    vi.restoreAllMocks()
  })

  test('learns that the connection was away', async () => {
    await expect.poll(() => heard).not.toEqual([])
    await database.notify('events', 'back')
    await expect.poll(() => heard).toHaveLength(2)
    expect(heard).toEqual(['missed', 'back'])
  })

  test('hears everything once, also when the connection breaks again on its way back', async () => {
    const { query } = pg.Client.prototype
    vi.spyOn(pg.Client.prototype, 'query').mockImplementationOnce(function (this: pg.Client, ...asked: unknown[]) {
      Object(this).connection.stream.destroy()
      return Reflect.apply(query, this, asked)
    })
    await expect.poll(() => heard).not.toEqual([])
    await new Promise((resolve) => setTimeout(resolve, 1500))
    await database.notify('events', 'back')
    await expect.poll(() => heard).toContain('back')
    await database.notify('events', 'end')
    await expect.poll(() => heard).toContain('end')
    expect(heard).toEqual(['missed', 'back', 'end'])
  })
})
