/** Vite fills these in; the server and plain Node.js have none. */
const given: Readonly<Record<string, string | undefined>> = import.meta.env ?? {}

const setting = (name: string) => given[name]?.trim() ?? ''

/** Without a setting the page comes from the server that also answers its requests. */
const pageOrigin = globalThis.location?.origin ?? 'http://localhost'

export const buildSettings = {
  apiOrigin: setting('VITE_API_ORIGIN') || pageOrigin,
  wsUrl: setting('VITE_WS_URL'),
  probeUrl: setting('VITE_PROBE_URL'),
  /** Names the app's backend to Google; without it nobody signs in that way. */
  googleServerClientId: setting('VITE_GOOGLE_SERVER_CLIENT_ID'),
  /** Whatever runs under this domain is a test service. */
  testDomain: setting('VITE_TEST_DOMAIN'),
  /** Whose practice policies the engine follows: a JSON object of Ed25519 keys in base64url, by name. */
  trustedPolicyKeys: setting('VITE_TRUSTED_POLICY_KEYS') || '{}',
  webOrigin: setting('VITE_WEB_ORIGIN'),
  fallbackWebOrigin: setting('VITE_FALLBACK_WEB_ORIGIN') || pageOrigin,
}
