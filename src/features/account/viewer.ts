import { FormatError, isJsonMap, readList, textForm, trimmedText } from '#core/json.ts'

/** The signed-in player's own profile. */
export interface Viewer {
  readonly id: string
  readonly email?: string | undefined
  readonly displayName?: string | undefined
  /** As the server names it: a path, or a whole address. */
  readonly avatarUrl?: string | undefined
  /** As the server spells it. */
  readonly preferredLanguage?: string | undefined
  readonly biography?: string | undefined
  readonly profileVersion: number
  readonly goRank?: string | undefined
  readonly profileCompleted: boolean
  readonly rankConfigured: boolean
  readonly rankVersion: number
  readonly internalTester: boolean
  readonly internalCapabilities: ReadonlySet<string>
  readonly emailVerified: boolean
  /** Whether the account has a way back in after a lost password. */
  readonly recoverable: boolean
}

/** What every document asks of a user that is read as a `Viewer`, or shown from the raw answer. */
export const viewerFields = `id
email
displayName
preferredLanguage
biography
profileVersion
goRank
ratingVal
profileCompleted
rankConfigured
rankVersion
avatarUrl
tier
internalTester
internalCapabilities
identities { provider email boundAt }
emailVerified
recoverable
`

export function parseViewer(json: unknown): Viewer {
  if (!isJsonMap(json)) throw new FormatError('Authentication response is missing user')
  return {
    id: trimmedText(json.id) ?? '',
    email: trimmedText(json.email),
    displayName: trimmedText(json.displayName),
    avatarUrl: trimmedText(json.avatarUrl),
    preferredLanguage: trimmedText(json.preferredLanguage),
    biography: trimmedText(json.biography),
    profileVersion: readVersion(json.profileVersion),
    goRank: trimmedText(json.goRank),
    profileCompleted: isTrue(json.profileCompleted),
    rankConfigured: isTrue(json.rankConfigured),
    rankVersion: readVersion(json.rankVersion),
    internalTester: json.internalTester === true,
    internalCapabilities: new Set(
      readList(json.internalCapabilities ?? [], 'internalCapabilities').flatMap((item) => trimmedText(item) ?? []),
    ),
    emailVerified: json.emailVerified !== false,
    recoverable: json.recoverable !== false,
  }
}

/** Counts the changes of a record; 0 for whatever is no whole number. */
export function readVersion(value: unknown): number {
  const text = textForm(value).trim()
  return /^[+-]?\d+$/.test(text) ? Number(text) : 0
}

function isTrue(value: unknown): boolean {
  return value === true || value === 'true'
}

/** Whether the player sees what a problem is made of. */
export function viewerCanInspectProblems(viewer: Viewer): boolean {
  return viewer.internalCapabilities.has('PROBLEM_INSPECT')
}

export function viewerDisplayLabel(viewer: Viewer): string {
  return viewer.displayName?.trim() || 'Player'
}
