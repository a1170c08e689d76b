import type { IncomingHttpHeaders } from 'node:http'
import { isIPv6 } from 'node:net'
import { isLocalOrPrivateHost } from '#core/net/hosts.ts'
import { Refusal } from './refusal.ts'
import type { Region } from './region.ts'
import type { Settings } from './settings.ts'

/** Who asks: a person with an account or a guest of this device. */
export interface Caller {
  readonly kind: 'player' | 'guest'
  readonly id: string
  /** Guests have none. */
  readonly sessionId?: string
  /** Somebody from another region, who may enter one room here. */
  readonly visit?: { readonly home: Region; readonly roomId: string }
}

/** The device that asks, as it describes itself. */
export interface Client {
  /** Where it calls from, for counting: see `networkOf`. */
  readonly address: string
  /** The host name it called, for addresses that lead back here. */
  readonly host: string
  readonly secure: boolean
  readonly deviceId?: string
  readonly type: string
  readonly version?: string
  readonly label: string
  readonly languages: string
  readonly timeZone?: string
}

/** What every operation gets beside its arguments. */
export interface Context {
  readonly region: Region
  readonly client: Client
  readonly caller?: Caller
  /** So long ago, by the device's clock, the player did what is told only now: there was no network. */
  readonly waitedMs?: number | undefined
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

/** A device's own name for itself, where it can't send it as a header. */
export const readDeviceId = (given: unknown): string | undefined =>
  (typeof given === 'string' && given.trim().slice(0, longest.deviceId)) || undefined

/** A request, or the handshake of a live connection. */
interface Call {
  readonly headers: IncomingHttpHeaders
  readonly socket: { readonly remoteAddress?: string | undefined }
}

export function clientOf({ headers, socket }: Call, { trustProxy }: Pick<Settings, 'trustProxy'>): Client {
  const { remoteAddress = '' } = socket
  const read = (name: string, length = longest.text) =>
    String(headers[name] ?? '')
      .trim()
      .slice(0, length) || undefined
  // Who reaches the server past its proxy may say anything.
  const isProxied = trustProxy && isPrivate(remoteAddress)
  // A proxy adds the caller at the end; whatever stands before may be made up.
  const proxied = isProxied
    ? String(headers['x-forwarded-for'] ?? '')
        .split(',')
        .at(-1)
        ?.trim()
    : undefined
  const device = [read('x-device-brand'), read('x-device-model')].filter(Boolean).join(' ')
  return {
    address: networkOf(proxied || remoteAddress),
    host: hostName(read('host', 255)) || 'localhost',
    secure: isProxied && read('x-forwarded-proto') === 'https',
    deviceId: readDeviceId(headers['x-device-id']),
    type: read('x-client-type') ?? 'web',
    version: read('x-client-version'),
    label: [browserName(headers['user-agent']), device].filter(Boolean).join(', ') || 'unknown',
    languages: read('accept-language') ?? '',
    timeZone: read('x-client-time-zone'),
  }
}

const isPrivate = (address: string) => /^f[cd]/i.test(address) || isLocalOrPrivateHost(address.replace(/^::ffff:/i, ''))

/** The part of an address that a caller cannot change at will: of IPv6 every household has 2^64 or more. */
export function networkOf(address: string): string {
  const [, ipv4] = /^::ffff:([\d.]+)$/i.exec(address) ?? []
  if (ipv4 || !isIPv6(address)) return ipv4 ?? address
  const [left = [], right = []] = address.split('::').map((half) => (half ? half.split(':') : []))
  const zeros = Array.from({ length: 8 - left.length - right.length }, () => '0')
  return [...left, ...zeros, ...right].slice(0, 4).join(':')
}

/**
 * The networks that an address of a `Client` lies in, the widest first. Many hosts hand out 256 or 65,536 of the smallest
 * with each machine: what is counted for those alone has no end.
 */
export function networksAround(address: string): readonly string[] {
  const groups = address.split(':')
  if (groups.length !== 4) return [address]
  const site = groups.slice(0, 3).join(':')
  const block = (Number.parseInt(groups[3]!, 16) >> 8).toString(16)
  return [`${site}/48`, `${site}:${block}/56`, address]
}

/** To whom what is scarce is lent: see `Turns`. */
export const groupsOf = ({ client, caller }: Pick<Context, 'client' | 'caller'>): readonly string[] => [
  ...networksAround(client.address),
  ...(caller ? [caller.id] : []),
]

/** A "Host" header without its port; empty when it names none. */
export function hostName(host = ''): string {
  const address = `http://${host}`
  return URL.canParse(address) ? new URL(address).hostname : ''
}

const browsers = { Edg: 'Edge', Firefox: 'Firefox', OPR: 'Opera', Chrome: 'Chrome', Safari: 'Safari' }

/** Tells the browsers of one computer apart. The app's own shells on phones are none. */
function browserName(userAgent = ''): string | undefined {
  if (userAgent.includes('; wv)')) return undefined
  return Object.entries(browsers).find(([mark]) => userAgent.includes(`${mark}/`))?.[1]
}
