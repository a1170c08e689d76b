import { AsyncResource } from 'node:async_hooks'
import pg from 'pg'
import { Scarce } from '../turns.ts'
import { type DatabaseServer, type Driver, databaseOn, type Listener, type Run } from './database.ts'

const int8 = 20
pg.types.setTypeParser(int8, Number)

/** A database that keeps silent, behind a broken network or while another takes over, must not hold requests for ever. */
const patience = { connectionTimeoutMillis: 5000, query_timeout: 10_000, keepAlive: true }
/** The same on its side: what a lost connection had locked is free again soon. */
const itsPatience = '-c statement_timeout=12000 -c idle_in_transaction_session_timeout=30000'
/** A change of large tables takes minutes; without an end to it, silence would hold up the start for ever. */
const patientMs = 3_600_000
const mostConnections = 10
/** Live games stand still while nobody hears: this is noticed sooner. */
const heartbeatMs = 5000

/** A PostgreSQL server, shared by as many processes as one likes. */
export function openPostgres(url: string): DatabaseServer {
  const pools = new Map<string, pg.Pool>()
  const ears = new Ears(url)

  const driver = (schema: string): Driver => {
    const pool = new pg.Pool({
      connectionString: url,
      max: mostConnections,
      options: `-c search_path=${schema} ${itsPatience}`,
      ...patience,
    })
    const connections = new Scarce(mostConnections, patience.connectionTimeoutMillis)
    // What arrives on a connection would count for the caller who happened to open it.
    const connect = AsyncResource.bind(() => pool.connect())
    pool.on('error', (error) => console.error('An idle database connection broke:', error.message))
    pools.set(schema, pool)
    return {
      lend: (work, isPatient) =>
        connections.lend(async () => {
          const client = await connect()
          let broken: Error | undefined
          const mark = (error: Error) => {
            broken = error
          }
          const run: Run = async (sql, values) => {
            if (broken) throw broken
            try {
              const result: pg.QueryResult | pg.QueryResult[] = await client.query({
                text: sql,
                values: values && [...values],
                query_timeout: isPatient ? patientMs : undefined,
              } as pg.QueryConfig)
              return (Array.isArray(result) ? result.at(-1) : result)?.rows ?? []
            } catch (error) {
              // Anything but an answer of the database: nobody knows what this connection still does.
              if (!(error instanceof pg.DatabaseError)) mark(error as Error)
              throw error
            }
          }
          client.on('error', mark)
          try {
            return await work(run)
          } finally {
            client.off('error', mark)
            client.release(broken)
          }
        }),
      listen: (channel, listener) => ears.listen(channel, listener),
    }
  }

  return {
    schema: (name) => databaseOn(driver(name), name),
    async close() {
      await ears.close()
      await Promise.all([...pools.values()].map((pool) => pool.end()))
    },
  }
}

/** The one connection that hears notifications. It comes back by itself when it breaks, and tells that some were missed. */
class Ears {
  private readonly channels = new Map<string, Listener[]>()
  private client?: Promise<pg.Client>
  private heartbeat?: NodeJS.Timeout
  private closed = false

  constructor(private readonly url: string) {}

  async listen(channel: string, listener: Listener) {
    const ears = this.channels.get(channel)
    this.channels.set(channel, [...(ears ?? []), listener])
    this.client ??= this.connect()
    if (!ears) await (await this.client).query(`listen ${channel}`)
  }

  async close() {
    this.closed = true
    clearInterval(this.heartbeat)
    const client = await this.client?.catch(() => undefined)
    await client?.end()
  }

  private async connect(): Promise<pg.Client> {
    const client = new pg.Client({ connectionString: this.url, ...patience, query_timeout: heartbeatMs })
    client.on('notification', ({ channel, payload = '' }) => {
      for (const { heard } of this.channels.get(channel) ?? []) heard(payload)
    })
    client.on('error', (error) => console.error('The listening database connection broke:', error.message))
    try {
      await client.connect()
      for (const channel of this.channels.keys()) await client.query(`listen ${channel}`)
    } catch (error) {
      void client.end()
      throw error
    }
    // Only now: whoever connects tries again by themselves.
    client.on('end', () => void this.reconnect())
    // Nothing arrives on a connection that is silently gone, and nothing tells.
    clearInterval(this.heartbeat)
    this.heartbeat = setInterval(() => client.query('select 1').catch(() => client.end()), heartbeatMs)
    return client
  }

  private async reconnect() {
    clearInterval(this.heartbeat)
    while (!this.closed) {
      try {
        this.client = Promise.resolve(await this.connect())
        for (const listeners of this.channels.values()) for (const { missed } of listeners) missed()
        return
      } catch {
        await new Promise((resolve) => setTimeout(resolve, 1000))
      }
    }
  }
}
