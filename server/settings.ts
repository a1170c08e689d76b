/** Everything that can be set from outside, with what holds when nothing is set. */
export interface Settings {
  /** The first region's port; the others follow it. */
  readonly port: number
  readonly regions: readonly RegionSetting[]
  /** A PostgreSQL server. Without one the database lives in `dataFolder`, or in memory when that is undefined. */
  readonly databaseUrl?: string
  readonly dataFolder?: string
  /** Shows mails, makes the test player and answers pages served from this machine. */
  readonly development: boolean
  /** Signs tokens. Without one each region makes its own and keeps it in its database. */
  readonly tokenKey?: string
  /** True behind a proxy that sets X-Forwarded-For. */
  readonly trustProxy: boolean
  /** Other web pages that may call, beside the app's own shells. */
  readonly allowedOrigins: readonly string[]
}

export interface RegionSetting {
  readonly id: string
  /** Its public address; without one it is the caller's host with the region's port. */
  readonly origin?: string
}

/** `sg-main=https://sg.example.org,us-west=https://us.example.org`; the addresses may be left out. */
function parseRegions(text: string): RegionSetting[] {
  return list(text).map((entry) => {
    const [id = '', origin] = entry.split('=')
    if (!/^[a-z][a-z0-9]*(-[a-z0-9]+)*$/.test(id)) throw new Error(`REGIONS: "${id}" is no region id`)
    return { id, origin: origin && new URL(origin).origin }
  })
}

function list(text: string | undefined): string[] {
  return (text ?? '').split(',').flatMap((entry) => entry.trim() || [])
}

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  return {
    port: Number(env.PORT || 4200),
    regions: parseRegions(env.REGIONS || 'sg-main,us-west'),
    databaseUrl: env.DATABASE_URL || undefined,
    dataFolder: env.DATA_FOLDER || '.data',
    development: env.NODE_ENV !== 'production',
    tokenKey: env.TOKEN_KEY || undefined,
    trustProxy: env.TRUST_PROXY === '1',
    allowedOrigins: list(env.ALLOWED_ORIGINS),
  }
}
