const terminationCodes = [
  'SESSION_REVOKED',
  'DEVICE_SESSION_REVOKED',
  'REFRESH_SESSION_INVALID',
  'ACCOUNT_DISABLED',
  'ACCOUNT_DELETED',
  'SESSION_VERSION_MISMATCH',
] as const

/** With one of these codes the backend says that a session is over. */
export type SessionTerminationCode = (typeof terminationCodes)[number]

export function isSessionTerminationCode(code: unknown): code is SessionTerminationCode {
  return (terminationCodes as readonly unknown[]).includes(code)
}
