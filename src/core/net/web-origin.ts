import { buildSettings } from './build-settings.ts'
import { defaultRegionEndpoints } from './endpoints.ts'
import { isIpAddress, normalizeHost, parseUrl, registrableDomain } from './hosts.ts'

/** The domain whose website belongs to an API origin; empty where none can be told. */
export function webDomainFromApiOrigin(apiOrigin: string): string {
  const url = parseUrl(apiOrigin.trim())
  const host = normalizeHost(url?.hostname ?? '')
  const isPublicName = host.includes('.') && !host.endsWith('.localhost') && !isIpAddress(host)
  return url?.protocol === 'https:' && isPublicName ? registrableDomain(host) : ''
}

/** The public website: shared links are built on it and recognised by it. */
export function resolveWebOrigin(
  apiOrigin: string,
  { webOrigin, fallbackWebOrigin }: Pick<typeof buildSettings, 'webOrigin' | 'fallbackWebOrigin'> = buildSettings,
): string {
  if (webOrigin) return webOrigin.replace(/\/+$/, '')
  const domain = webDomainFromApiOrigin(apiOrigin)
  return domain ? `https://www.${domain}` : fallbackWebOrigin
}

/** Where the website takes over a player who comes from the app: see `Website`. */
export const handoffPath = '/api/auth/app-handoff'

export function defaultWebHost(): string {
  return parseUrl(resolveWebOrigin(defaultRegionEndpoints.apiOrigin))?.hostname ?? ''
}

/** Where the website shows a game that somebody has shared. */
export const sharedGamePath = (token: string) => `/g/${token}`

/** Links to the website that the phone apps open themselves begin so. */
export const appLinkPaths = ['/play/', '/watch/', '/i/'] as const
