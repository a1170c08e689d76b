/** What must not leave the device, in the order in which it is looked for. */
const secrets: readonly (readonly [RegExp, string])[] = [
  [/bearer\s+\S+/gi, '[redacted-auth]'],
  [/\b(?:\d{1,3}\.){3}\d{1,3}\b/g, '[redacted-ip]'],
  [/\b(?:[0-9a-fA-F]{0,4}:){3,7}[0-9a-fA-F]{0,4}\b/g, '[redacted-ip]'],
  [/[A-Za-z0-9_-]+\.[A-Za-z0-9_-]+\.[A-Za-z0-9_-]+/g, '[redacted-token]'],
  [/[A-Z0-9._%+-]+@[A-Z0-9.-]+\.[A-Z]{2,}/gi, '[redacted-email]'],
  [/\/Users\/[^\s:]+/g, 'lib/...'],
  [/\/home\/[^\s:]+/g, 'lib/...'],
  [/[A-Za-z]:\\\S+/g, 'lib/...'],
]

/** The patterns take quadratic time on one endless word, and no report keeps more than a part of this. */
const longestText = 8192

export function redactDiagnosticText(text: string | undefined): string {
  const start = text?.slice(0, longestText) ?? ''
  return secrets.reduce((clean, [secret, sign]) => clean.replace(secret, sign), start)
}

/** Where the player was, without what the address carried. */
export function sanitizeRoute(location: string): string | undefined {
  const path = location.trim().split(/[?#]/, 1)[0]
  return redactDiagnosticText(path).slice(0, 128) || undefined
}
