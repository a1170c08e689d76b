import { FormatError, readMap, trimmedText } from '#core/json.ts'
import { parseUserSession, userSessionFields } from './user-session.ts'
import { viewerFields } from './viewer.ts'

/** What every operation that signs somebody in answers with. */
export interface SignInAnswer {
  readonly accessToken: string
  readonly refreshToken: string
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
  return { accessToken, refreshToken, inviteRejected: trimmedText(answer.inviteRejected), user: answer.user }
}
