import { type Keys, openKeys } from './accounts/keys.ts'
import { applyChanges } from './database/changes.ts'
import type { Database, DatabaseServer } from './database/database.ts'
import { Events } from './events.ts'
import type { RegionSetting, Settings } from './settings.ts'

/** One service region: an address, a schema of the database, and what hangs off it. */
export interface Region {
  readonly id: string
  port: number
  readonly origin?: string
  readonly database: Database
  readonly events: Events
  readonly keys: Keys
  readonly settings: Settings
  /** All regions of the service, this one included. */
  readonly all: readonly Region[]
}

export async function openRegions(settings: Settings, server: DatabaseServer): Promise<Region[]> {
  const all: Region[] = []
  for (const [index, region] of settings.regions.entries()) {
    all.push(await openRegion(region, settings.port && settings.port + index, settings, server, all))
  }
  return all
}

async function openRegion(
  { id, origin }: RegionSetting,
  port: number,
  settings: Settings,
  server: DatabaseServer,
  all: readonly Region[],
): Promise<Region> {
  const database = server.schema(id.replaceAll('-', '_'))
  await applyChanges(database)
  return {
    id,
    port,
    origin,
    database,
    events: await Events.open(database),
    keys: await openKeys(database, id, settings.tokenKey),
    settings,
    all,
  }
}
