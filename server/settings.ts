import { readFileSync } from 'node:fs'
import type { Server } from 'node:net'
import { availableParallelism } from 'node:os'
import { type PolicyKey, readPolicyKey } from './practice/policy-key.ts'
import type { Release } from './releases/releases.ts'

/** Everything that can be set from outside, with what holds when nothing is set. */
export interface Settings {
  /** The first region's port; the others follow it. */
  readonly port: number
  /** What listens on them already, where this process has chosen them itself. */
  readonly doors?: readonly Server[]
  readonly regions: readonly RegionSetting[]
  /** A PostgreSQL server. Without one the database lives in `dataFolder`, or in memory when that is undefined. */
  readonly databaseUrl?: string
  readonly dataFolder?: string
  /** The built app. */
  readonly appFolder: string
  /** Shows mails and makes the test player. */
  readonly development: boolean
  /** Sends the mails: `smtps://user:password@smtp.example.org?from=go%40example.org`. */
  readonly mailServer?: string
  /** Signs tokens. Without one, which only a development server may be, each region keeps its own in its database. */
  readonly tokenKey?: string
  /** Signs which models the engines of players' devices may fetch. Without one they fetch none that way. */
  readonly policyKey?: PolicyKey
  /** How long a password's hash takes, as a power of two. */
  readonly passwordCost: number
  /** True behind a proxy in this machine's own network that sets X-Forwarded-For. */
  readonly trustProxy: boolean
  /** True when a new account needs a mailed code; otherwise the address is confirmed later. */
  readonly emailCodeFirst: boolean
  /** The ways to sign in beside a password. */
  readonly providers: Readonly<Partial<Record<'GOOGLE' | 'APPLE', ProviderSetting>>>
  /** How many engines may think at once, for the server's players, analyses and help with problems. */
  readonly engineThreads: number
  /** Whether the server's own players sit down with those who find nobody else. */
  readonly housePlayers: boolean
  /** The time of every online game, as `600+3x30`: seconds of main time, then periods. Without it the board decides. */
  readonly gameTime?: string
  /** How much later than the players others see a game. */
  readonly watchDelayMs: number
  /** The e-mail addresses of those who see what is still being tried; without them everybody does. */
  readonly internalTesters?: readonly string[]
  /** The newest release of the app by the way it came onto a device: WEBSITE, GOOGLE_PLAY and so on. */
  readonly releases?: Readonly<Record<string, Release>>
  /** Older builds of the app are told to update. */
  readonly leastBuild?: number
  /** Other web pages that may call, beside the app's own shells. */
  readonly allowedOrigins: readonly string[]
  /** The website that the phone apps open links to, as their builds are told; without one a region is its own. */
  readonly website?: string
  /** Who may open links to this website on phones: the SHA-256 of the Android app's certificates, `AB:CD:…`. */
  readonly androidCertificates?: readonly string[]
  /** The same for iPhones: the ten letters of the team that signs the app. */
  readonly appleTeam?: string
}

export interface RegionSetting {
  readonly id: string
  /** Its public address; without one it is the caller's host with the region's port. */
  readonly origin?: string
}

export interface ProviderSetting {
  /** The client ids that the provider knows the app by. */
  readonly audiences: readonly string[]
  /** What signs its tokens: a public key as PEM, or the address of a JSON key set. */
  readonly keys: string
}

/** `sg-main=https://sg.example.org,us-west=https://us.example.org`; the addresses may be left out. */
function parseRegions(text: string): RegionSetting[] {
  return list(text).map((entry) => {
    const [id = '', origin] = entry.split('=')
    if (!/^[a-z][a-z0-9]*(-[a-z0-9]+)*$/.test(id)) throw new Error(`REGIONS: "${id}" is no region id`)
    return { id, origin: origin && readOrigin('REGIONS', origin) }
  })
}

function readOrigin(name: string, address: string): string {
  if (/^https?:/.test(address) && URL.canParse(address)) return new URL(address).origin
  throw new Error(`${name}: "${address}" is no address like https://play.example.org`)
}

function list(text: string | undefined): string[] {
  return (text ?? '').split(',').flatMap((entry) => entry.trim() || [])
}

const providerKeys = {
  GOOGLE: 'https://www.googleapis.com/oauth2/v3/certs',
  APPLE: 'https://appleid.apple.com/auth/keys',
}

/** A provider is offered once it has a client id. */
function readProviders(env: NodeJS.ProcessEnv): Settings['providers'] {
  const names = ['GOOGLE', 'APPLE'] as const
  return Object.fromEntries(
    names.flatMap((name) => {
      const audiences = list(env[`${name}_CLIENT_ID`])
      return audiences.length ? [[name, { audiences, keys: env[`${name}_KEYS`] || providerKeys[name] }]] : []
    }),
  )
}

/** Whoever knows the key can sign in as anybody. Kept in the database it would be known to whoever reads a copy of that. */
function readTokenKey({ TOKEN_KEY: key, NODE_ENV }: NodeJS.ProcessEnv): string | undefined {
  const isStrong = key && key.length >= 43 && new Set(key).size >= 12
  if (NODE_ENV === 'production' && !isStrong) {
    throw new Error('Set TOKEN_KEY to 32 random bytes or more, such as `openssl rand -base64 32` prints')
  }
  return key || undefined
}

/** An empty database in place of the site's own would sign out whoever comes to it. */
function readDatabase({ DATABASE_URL, DATA_FOLDER, NODE_ENV }: NodeJS.ProcessEnv): Partial<Settings> {
  if (NODE_ENV === 'production' && !DATABASE_URL && !DATA_FOLDER) {
    throw new Error(
      'Set DATABASE_URL to the PostgreSQL server that keeps the players, like postgres://localhost/kaloran',
    )
  }
  return { databaseUrl: DATABASE_URL || undefined, dataFolder: DATA_FOLDER || '.data' }
}

/** Taken for none, a proxy would make one caller of all players, who would soon be refused. */
function readTrust({ TRUST_PROXY: trust = '' }: NodeJS.ProcessEnv): boolean {
  if (!['', '0', '1'].includes(trust))
    throw new Error(`Set TRUST_PROXY to 1 behind a proxy, else to 0, not to "${trust}"`)
  return trust === '1'
}

function readMailServer({ MAIL_SERVER: address }: NodeJS.ProcessEnv): string | undefined {
  if (!address) return undefined
  const isComplete = /^smtps?:/.test(address) && URL.canParse(address) && new URL(address).searchParams.get('from')
  if (isComplete) return address
  throw new Error('Set MAIL_SERVER to an address like smtps://user:password@smtp.example.org?from=go%40example.org')
}

/** The server cannot know by which names a proxy makes it known. */
function readRegions({ REGIONS, TRUST_PROXY, NODE_ENV }: NodeJS.ProcessEnv): RegionSetting[] {
  const regions = parseRegions(REGIONS || 'sg-main,us-west')
  if (NODE_ENV === 'production' && TRUST_PROXY === '1' && !regions.every(({ origin }) => origin)) {
    throw new Error('Set REGIONS to the addresses that players open, like sg-main=https://play.example.org')
  }
  return regions
}

export function readSettings(env: NodeJS.ProcessEnv): Settings {
  return {
    port: Number(env.PORT || 4200),
    regions: readRegions(env),
    ...readDatabase(env),
    appFolder: 'dist',
    development: env.NODE_ENV !== 'production',
    mailServer: readMailServer(env),
    tokenKey: readTokenKey(env),
    policyKey: env.PRACTICE_POLICY_KEY ? readPolicyKey(env.PRACTICE_POLICY_KEY) : undefined,
    passwordCost: 2 ** 15,
    trustProxy: readTrust(env),
    emailCodeFirst: env.EMAIL_CODE_FIRST === '1',
    providers: readProviders(env),
    engineThreads: Number(env.ENGINE_THREADS) || Math.max(1, Math.floor(availableParallelism() / 2)),
    housePlayers: env.HOUSE_PLAYERS !== '0',
    gameTime: env.GAME_TIME || undefined,
    watchDelayMs: 1000 * Number(env.WATCH_DELAY || 5),
    internalTesters: env.INTERNAL_TESTERS ? list(env.INTERNAL_TESTERS.toLowerCase()) : undefined,
    releases: env.RELEASES_FILE ? JSON.parse(readFileSync(env.RELEASES_FILE, 'utf8')) : undefined,
    leastBuild: Number(env.LEAST_BUILD) || undefined,
    allowedOrigins: list(env.ALLOWED_ORIGINS),
    website: env.VITE_WEB_ORIGIN ? readOrigin('VITE_WEB_ORIGIN', env.VITE_WEB_ORIGIN) : undefined,
    androidCertificates: list(env.ANDROID_CERTIFICATES),
    appleTeam: env.APPLE_TEAM || undefined,
  }
}
