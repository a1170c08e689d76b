import { parseUrl } from '#core/net/hosts.ts'

/** A game to watch: its room, what lets somebody in, and where it is played. */
export interface WatchTarget {
  readonly roomId: string
  readonly token: string
  readonly region: string
}

/** Reads a link, or a room's code with its token; says what is missing. */
export function parseWatchInput(input: string): WatchTarget | 'noRoom' | 'noToken' {
  const text = input.trim()
  const link = parseUrl(text) ?? (/\s/.test(text) ? undefined : parseUrl(`https://room/${text}`))
  const roomId = roomIn(link?.pathname ?? '')
    .trim()
    .toUpperCase()
  if (!/^[A-Z0-9_-]{1,128}$/.test(roomId)) return 'noRoom'

  const written = /(?:^|[?&])token=([^&\s]+)/.exec(text)?.[1]
  const token = link?.searchParams.get('token')?.trim() || new URLSearchParams(`token=${written ?? ''}`).get('token')!
  if (!/^[\w-]{8,64}$/.test(token.trim())) return 'noToken'
  return { roomId, token: token.trim(), region: link?.searchParams.get('r')?.trim() || 'sg-main' }
}

function roomIn(path: string): string {
  const segments = path.split('/').filter(Boolean)
  const place = segments.findIndex((segment) => segment === 'play' || segment === 'watch')
  const room = place >= 0 && place < segments.length - 1 ? segments[place + 1] : segments.length === 1 && segments[0]
  try {
    return decodeURIComponent(room || '')
  } catch {
    return ''
  }
}
