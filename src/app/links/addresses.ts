import { parseUrl } from '#core/net/hosts.ts'
import { normalizeInviteCode } from '#features/account/invites/invite-code.ts'
import { locationOf } from '../routes/location.ts'

const roomIdForm = /^[\w-]{1,128}$/
const roomTokenForm = /^[\w-]{50,512}$/
const watchTokenForm = /^[\w-]{8,64}$/
const regionForm = /^[a-z0-9-]{1,32}$/

/** Pages below "/play" that are no rooms. */
const reserved = ['match', 'level-test', 'coach', 'assessment', 'invite']

/** The address and its two path segments, when it is a link to the app's own website. */
function readWebLink(link: string | undefined, webHost: string) {
  const url = parseUrl(link ?? '')
  // The URL standard leaves out a port that belongs to the scheme.
  if (url?.protocol !== 'https:' || url.hostname !== webHost.toLowerCase() || url.port) return undefined
  if (url.username || url.password) return undefined
  const [first, second, ...more] = url.pathname.split('/').filter(Boolean)
  return first && second && more.length === 0 ? { first, second, query: url.searchParams } : undefined
}

/** Which page a shared link opens; undefined for anything that is none of ours. */
export function appLinkToRoute(link: string | undefined, webHost: string): string | undefined {
  const found = readWebLink(link, webHost)
  if (!found) return undefined
  const { first, second, query } = found
  if (first === 'play' && second === 'invite') {
    const t = query.get('t') ?? ''
    const r = query.get('r') ?? undefined
    return roomTokenForm.test(t) && (r === undefined || regionForm.test(r))
      ? locationOf('/play/invite', { t, r })
      : undefined
  }
  if ((first !== 'play' && first !== 'watch') || !roomIdForm.test(second) || reserved.includes(second.toLowerCase())) {
    return undefined
  }
  const token = first === 'watch' ? (query.get('token')?.trim() ?? '') : undefined
  if (token !== undefined && !watchTokenForm.test(token)) return undefined
  const region = query.get('r')?.trim() ?? ''
  return locationOf(`/${first}/${second}`, { token, r: regionForm.test(region) ? region : undefined })
}

/** The code of an invitation to the app. */
export function inviteCodeFromLink(link: string | undefined, webHost: string): string | undefined {
  const found = readWebLink(link, webHost)
  return found?.first === 'i' ? normalizeInviteCode(decode(found.second)) : undefined
}

/** What the store says about the way to it. */
export function inviteCodeFromReferrer(referrer: string | undefined): string | undefined {
  return normalizeInviteCode(new URLSearchParams(referrer ?? '').get('invite') ?? undefined)
}

function decode(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return ''
  }
}
