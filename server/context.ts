import type { IncomingHttpHeaders } from 'node:http'
import { Refusal } from './refusal.ts'
import type { Region } from './region.ts'

/** Who asks: a person with an account or a guest of this device. */
export interface Caller {
  readonly kind: 'player' | 'guest'
  readonly id: string
  /** Guests have none. */
  readonly sessionId?: string
}

/** The device that asks, as it describes itself. */
export interface Client {
  readonly address: string
  /** The host name it called, for addresses that lead back here. */
  readonly host: string
  readonly secure: boolean
  readonly deviceId?: string
  readonly type: string
  readonly version?: string
  readonly label: string
  readonly languages: string
}

/** What every operation gets beside its arguments. */
export interface Context {
  readonly region: Region
  readonly client: Client
  readonly caller?: Caller
}

/** The caller, who must have signed in with an account. */
export function signedIn({ caller }: Context): Caller & { sessionId: string } {
  if (caller?.kind === 'player') return caller as Caller & { sessionId: string }
  throw new Refusal('UNAUTHENTICATED', 'Sign in to do this', { httpStatus: 401 })
}

/** The caller, who may be a guest. */
export function known({ caller }: Context): Caller {
  if (caller) return caller
  throw new Refusal('UNAUTHENTICATED', 'Sign in or go on as a guest to do this', { httpStatus: 401 })
}

const longest = { deviceId: 128, text: 80 }

export function clientOf(headers: IncomingHttpHeaders, socketAddress: string, trustProxy: boolean): Client {
  const read = (name: string, length = longest.text) =>
    String(headers[name] ?? '')
      .trim()
      .slice(0, length) || undefined
  // A proxy adds the caller at the end; whatever stands before may be made up.
  const proxied = trustProxy
    ? String(headers['x-forwarded-for'] ?? '')
        .split(',')
        .at(-1)
        ?.trim()
    : undefined
  const device = [read('x-device-brand'), read('x-device-model')].filter(Boolean).join(' ')
  return {
    address: proxied || socketAddress,
    host: hostName(read('host', 255)),
    secure: trustProxy && read('x-forwarded-proto') === 'https',
    deviceId: read('x-device-id', longest.deviceId),
    type: read('x-client-type') ?? 'web',
    version: read('x-client-version'),
    label: device || browserName(headers['user-agent'] ?? ''),
    languages: read('accept-language') ?? '',
  }
}

function hostName(host = ''): string {
  const address = `http://${host}`
  return URL.canParse(address) ? new URL(address).hostname : 'localhost'
}

const browsers = { Edg: 'Edge', Firefox: 'Firefox', OPR: 'Opera', Chrome: 'Chrome', Safari: 'Safari' }

function browserName(userAgent: string): string {
  return Object.entries(browsers).find(([mark]) => userAgent.includes(`${mark}/`))?.[1] ?? 'unknown'
}
