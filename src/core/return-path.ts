import { parseUrl } from './net/hosts.ts'

const home = 'http://home'

/** Whether an address leads to a place in this app and nowhere else. */
export function isOwnPath(address: string): boolean {
  // Read as a browser does, which takes "/\host" for another host's page, like "//host".
  return address.startsWith('/') && parseUrl(address, home)?.origin === home
}

/** The page that asked for the sign-in, when the address names one of this app's own. */
export function safeReturnPath(query: URLSearchParams): string | undefined {
  const from = query.get('from') ?? ''
  return isOwnPath(from) ? from : undefined
}

/** Another page of the way in, which still knows where the player wanted to go. */
export function keepReturnPath(page: string, query: URLSearchParams): string {
  const from = safeReturnPath(query)
  return from ? `${page}?${new URLSearchParams({ from })}` : page
}
