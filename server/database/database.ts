import { AsyncLocalStorage } from 'node:async_hooks'
import { oneAtATime } from '#core/single-flight.ts'

/**
 * One schema of a database. Values are handed over as `$1`, `$2`…; for a JSON column hand over its text.
 * Answers carry 64-bit integers as numbers and time stamps as dates.
 */
export interface Database {
  readonly schema: string
  query<Row>(sql: string, values?: readonly unknown[]): Promise<Row[]>
  /**
   * Every query made while the work runs takes part, whoever makes it, and on whichever schema; a transaction within a
   * transaction joins it.
   * A patient one lets each of them take its time: no player should wait for it.
   */
  transaction<T>(work: () => Promise<T>, isPatient?: boolean): Promise<T>
  /** Does something once what was written is kept: now, or when the transaction around it is committed. */
  whenKept(then: () => void): void
  /** Waits until nobody else holds this name, in any schema, and holds it until the transaction around it ends. */
  hold(name: string): Promise<void>
  /** Hears what any process notifies on the channel. A payload holds at most 7,999 bytes: send ids. */
  listen(channel: string, listener: Listener): Promise<void>
  /** Goes out when the transaction around it is committed. */
  notify(channel: string, payload: string): Promise<void>
}

export interface Listener {
  heard(payload: string): void
  /** The connection was away for a while, and with it whatever was notified. */
  missed(): void
}

/** Carries a text out. Whoever has turned the connection to another schema than the lent one says so. */
export type Run = (sql: string, values?: readonly unknown[], schema?: string) => Promise<unknown[]>

/** What an embedded database and a server have to offer to become a `Database`. */
export interface Driver {
  /** Lends a connection that nobody else uses while the work runs. */
  lend<T>(work: (run: Run) => Promise<T>, isPatient?: boolean): Promise<T>
  listen(channel: string, listener: Listener): Promise<void>
}

/** A database with all its schemas, one for each region. */
export interface DatabaseServer {
  schema(name: string): Database
  close(): Promise<void>
}

interface OpenTransaction {
  readonly run: (schema: string, sql: string, values?: readonly unknown[]) => Promise<unknown[]>
  readonly whenKept: (() => void)[]
  ended: boolean
}

const current = new AsyncLocalStorage<OpenTransaction>()

export function databaseOn(driver: Driver, schema: string): Database {
  function openTransaction() {
    const open = current.getStore()
    return open?.ended ? undefined : open
  }

  const database: Database = {
    schema,
    async query<Row>(sql: string, values?: readonly unknown[]) {
      const open = openTransaction()
      const rows = open ? await open.run(schema, sql, values) : await driver.lend((run) => run(sql, values))
      return rows as Row[]
    },
    async transaction(work, isPatient = false) {
      if (openTransaction()) return work()
      return driver.lend(async (run) => {
        const inTurn = oneAtATime()
        let shown = schema
        const open: OpenTransaction = {
          run: (wanted, sql, values) =>
            inTurn(async () => {
              if (wanted !== shown) await run(`set local search_path to ${wanted}`)
              shown = wanted
              return run(sql, values, wanted)
            }),
          whenKept: [],
          ended: false,
        }
        await run('begin')
        let result: Awaited<ReturnType<typeof work>>
        try {
          if (isPatient) await run('set local statement_timeout = 0')
          result = await current.run(open, work)
          open.ended = true
          await inTurn(() => run('commit'))
        } catch (error) {
          open.ended = true
          // A connection that is gone took the transaction with it.
          await inTurn(() => run('rollback')).catch(() => undefined)
          throw error
        }
        for (const then of open.whenKept) then()
        return result
      }, isPatient)
    },
    whenKept(then) {
      const open = openTransaction()
      if (open) open.whenKept.push(then)
      else then()
    },
    async hold(name) {
      await database.query('select pg_advisory_xact_lock(hashtext($1))', [name])
    },
    listen: (channel, listener) => driver.listen(`${schema}_${channel}`, listener),
    async notify(channel, payload) {
      await database.query('select pg_notify($1, $2)', [`${schema}_${channel}`, payload])
    },
  }
  return database
}

/** True for the error of a row that would stand twice under a unique rule; `constraint` narrows it to one rule. */
export function isDuplicate(error: unknown, constraint?: string): boolean {
  const { code, constraint: broken } = error as { code?: string; constraint?: string }
  return code === '23505' && (constraint === undefined || broken === constraint)
}

/** What the database cannot keep: a text with a zero character, as text or in JSON, a time too far away or none, a huge number. */
const unkeepable = ['22021', '22P05', '22007', '22008', '22009', '22003']

export function isUnkeepable(error: unknown): boolean {
  return unkeepable.includes((error as { code?: string }).code ?? '')
}

/** True for the error of who has waited for a lock in vain. */
export function isTaken(error: unknown): boolean {
  return ['55P03', '40P01'].includes((error as { code?: string }).code ?? '')
}
