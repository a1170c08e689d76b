/** The page that asked for the sign-in, when the address names one of this app's own. */
export function safeReturnPath(query: URLSearchParams): string | undefined {
  const from = query.get('from')
  return from?.startsWith('/') && !from.startsWith('//') ? from : undefined
}
