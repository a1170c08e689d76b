const home = 'http://home'

/** The page that asked for the sign-in, when the address names one of this app's own. */
export function safeReturnPath(query: URLSearchParams): string | undefined {
  const from = query.get('from') ?? ''
  // Read as a browser does, which takes "/\host" for another host's page, like "//host".
  const isOwn = from.startsWith('/') && URL.canParse(from, home) && new URL(from, home).origin === home
  return isOwn ? from : undefined
}
