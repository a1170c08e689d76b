import { FormatError, readMap, trimmedText } from '#core/json.ts'
import { parseUserSession, type UserSession, userSessionFields } from './user-session.ts'
import { viewerFields } from './viewer.ts'

/** What every operation that signs somebody in answers with. */
export interface SignInAnswer {
  readonly accessToken: string
  readonly refreshToken: string
  /** The device that had to make room for this one. */
  readonly evictedSession?: UserSession | undefined
  /** Why the invite code that came with the request was not taken. */
  readonly inviteRejected?: string | undefined
  readonly user: unknown
}

export const signInAnswerFields = `accessToken
refreshToken
session { ${userSessionFields}}
evictedSession { ${userSessionFields}}
inviteRejected
user { ${viewerFields}}
`

export function parseSignInAnswer(value: unknown): SignInAnswer {
  const answer = readMap(value)
  parseUserSession(answer.session)
  const accessToken = trimmedText(answer.accessToken)
  const refreshToken = trimmedText(answer.refreshToken)
  if (!accessToken || !refreshToken) throw new FormatError('Authentication response is missing tokens')
  const evictedSession = answer.evictedSession == null ? undefined : parseUserSession(answer.evictedSession)
  const inviteRejected = trimmedText(answer.inviteRejected)
  return { accessToken, refreshToken, evictedSession, inviteRejected, user: answer.user }
}
