import { FormatError, isJsonMap, type JsonMap, parseIsoDate, trimmedText } from '#core/json.ts'

/** One device on which the player is signed in. */
export interface UserSession {
  readonly id: string
  readonly clientType: string
  readonly deviceLabel: string
  readonly current: boolean
  readonly lastSeenAt: Date
}

export const userSessionFields = `id
clientType
deviceLabel
clientVersion
loginProvider
current
createdAt
lastSeenAt
expiresAt
`

export function parseUserSession(value: unknown): UserSession {
  if (!isJsonMap(value)) throw new FormatError('Authentication response is missing session')
  readSessionDate(value, 'createdAt')
  readSessionDate(value, 'expiresAt')
  return {
    id: readSessionText(value, 'id'),
    clientType: readSessionText(value, 'clientType'),
    deviceLabel: readSessionText(value, 'deviceLabel'),
    current: value.current === true,
    lastSeenAt: readSessionDate(value, 'lastSeenAt'),
  }
}

function readSessionText(session: JsonMap, key: string): string {
  const text = trimmedText(session[key])
  if (text) return text
  throw new FormatError(`UserSession.${key} is missing`)
}

function readSessionDate(session: JsonMap, key: string): Date {
  const date = parseIsoDate(session[key])
  if (date) return date
  throw new FormatError(`UserSession.${key} is invalid`)
}
