import { buildSettings } from './build-settings.ts'

/** The URL, or undefined for a text that is none. */
export function parseUrl(text: string, base?: string): URL | undefined {
  try {
    return new URL(text, base)
  } catch {
    return undefined
  }
}

export function normalizeHost(host: string): string {
  return host.trim().toLowerCase().replace(/\.$/, '')
}

/** The last two labels of a host name. */
export function registrableDomain(host: string): string {
  return normalizeHost(host).split('.').slice(-2).join('.')
}

export function isHostInDomain(host: string, domain: string): boolean {
  const name = normalizeHost(host)
  return domain !== '' && (name === domain || name.endsWith(`.${domain}`))
}

export function isIpAddress(host: string): boolean {
  return host.includes(':') || ipv4(host) !== undefined
}

function ipv4(host: string): readonly number[] | undefined {
  const numbers = host.split('.').map((part) => (/^\d{1,3}$/.test(part) ? Number(part) : 256))
  return numbers.length === 4 && numbers.every((number) => number <= 255) ? numbers : undefined
}

export function isLocalOrPrivateHost(host: string): boolean {
  if (host === 'localhost' || host.endsWith('.localhost') || host === '::1' || host === '[::1]') return true
  const [first, second = 0] = ipv4(host) ?? []
  return (
    first === 10 ||
    first === 127 ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168)
  )
}

export type AppEnvironment = 'production' | 'test'

export function environmentOfUrl(url: string, testDomain = buildSettings.testDomain): AppEnvironment {
  const host = normalizeHost(parseUrl(url)?.hostname ?? '')
  return isHostInDomain(host, testDomain) || isLocalOrPrivateHost(host) ? 'test' : 'production'
}
