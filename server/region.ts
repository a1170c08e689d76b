import { Passwords } from './accounts/proof/passwords.ts'
import { applyChanges } from './database/changes.ts'
import type { Database, DatabaseServer } from './database/database.ts'
import { EnginePool } from './engine/pool.ts'
import { Events } from './events.ts'
import type { Outbox } from './mail/outbox.ts'
import { type Keys, openKeys } from './players/keys.ts'
import type { Settings } from './settings.ts'

/** One service region: an address, a schema of the database, and what hangs off it. */
export interface Region {
  readonly id: string
  port: number
  readonly origin?: string
  readonly database: Database
  readonly events: Events
  readonly keys: Keys
  readonly passwords: Passwords
  /** Shared by all regions of this process. */
  readonly engines: EnginePool
  readonly settings: Settings
  /** Takes mails; a server that cannot send any has none. */
  readonly outbox?: Outbox
  /** All regions of the service, this one included. */
  readonly all: readonly Region[]
}

/** What a query finds in all regions, as a table to select from: players who know each other may live in different ones. */
export const inAll = ({ all }: Region, query: (schema: string) => string): string =>
  `(${all.map(({ database }) => query(database.schema)).join(' union all ')})`

/** The database's schema of a region. */
export const schemaOf = (regionId: string) => regionId.replaceAll('-', '_')

export async function openRegions(settings: Settings, server: DatabaseServer, outbox?: Outbox): Promise<Region[]> {
  const all: Region[] = []
  const passwords = new Passwords(settings.passwordCost)
  const engines = new EnginePool(settings.engineThreads)
  const databases = settings.regions.map(({ id }) => server.schema(schemaOf(id)))
  await applyChanges(...databases)
  for (const [index, { id, origin }] of settings.regions.entries()) {
    const database = databases[index]!
    all.push({
      id,
      origin,
      port: settings.port && settings.port + index,
      database,
      events: await Events.open(database),
      keys: await openKeys(database, id, settings.tokenKey),
      passwords,
      engines,
      settings,
      outbox,
      all,
    })
  }
  return all
}
