import pg from 'pg'
import { type DatabaseServer, type Driver, databaseOn, type Run } from './database.ts'

const int8 = 20
pg.types.setTypeParser(int8, Number)

/** A PostgreSQL server, shared by as many processes as one likes. */
export function openPostgres(url: string): DatabaseServer {
  const pools = new Map<string, pg.Pool>()
  const ears = new Ears(url)

  const driver = (schema: string): Driver => {
    const pool = new pg.Pool({ connectionString: url, options: `-c search_path=${schema}` })
    pool.on('error', (error) => console.error('An idle database connection broke:', error.message))
    pools.set(schema, pool)
    return {
      async lend(work) {
        const client = await pool.connect()
        const run: Run = async (sql, values) => {
          const result: pg.QueryResult | pg.QueryResult[] = await client.query(sql, values && [...values])
          return (Array.isArray(result) ? result.at(-1) : result)?.rows ?? []
        }
        let broken = false
        const mark = () => {
          broken = true
        }
        client.on('error', mark)
        try {
          return await work(run)
        } finally {
          client.off('error', mark)
          client.release(broken)
        }
      },
      listen: (channel, heard) => ears.listen(channel, heard),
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

/** The one connection that hears notifications. It comes back by itself when it breaks. */
class Ears {
  private readonly channels = new Map<string, ((payload: string) => void)[]>()
  private client?: Promise<pg.Client>
  private closed = false

  constructor(private readonly url: string) {}

  async listen(channel: string, heard: (payload: string) => void) {
    const ears = this.channels.get(channel)
    this.channels.set(channel, [...(ears ?? []), heard])
    this.client ??= this.connect()
    if (!ears) await (await this.client).query(`listen ${channel}`)
  }

  async close() {
    this.closed = true
    const client = await this.client?.catch(() => undefined)
    await client?.end()
  }

  private async connect(): Promise<pg.Client> {
    const client = new pg.Client({ connectionString: this.url, keepAlive: true })
    client.on('notification', ({ channel, payload = '' }) => {
      for (const heard of this.channels.get(channel) ?? []) heard(payload)
    })
    client.on('error', (error) => console.error('The listening database connection broke:', error.message))
    await client.connect()
    client.on('end', () => void this.reconnect())
    return client
  }

  private async reconnect() {
    while (!this.closed) {
      try {
        const client = await this.connect()
        for (const channel of this.channels.keys()) await client.query(`listen ${channel}`)
        this.client = Promise.resolve(client)
        return
      } catch {
        await new Promise((resolve) => setTimeout(resolve, 1000))
      }
    }
  }
}
