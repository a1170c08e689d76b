/** Vite fills in what is given; the server and plain Node.js have nothing. */
export function readBuildSettings(given: Readonly<Record<string, string | undefined>>, pageOrigin: string) {
  const setting = (name: string) => given[name]?.trim() ?? ''
  const apiOrigin = setting('VITE_API_ORIGIN')
  return {
    /** Without a setting the page comes from the server that also answers its requests, and is the website itself. */
    apiOrigin: apiOrigin || pageOrigin,
    wsUrl: setting('VITE_WS_URL'),
    probeUrl: setting('VITE_PROBE_URL'),
    /** Names the app's backend to Google; without it nobody signs in that way. */
    googleServerClientId: setting('VITE_GOOGLE_SERVER_CLIENT_ID'),
    /** Whatever runs under this domain is a test service. */
    testDomain: setting('VITE_TEST_DOMAIN'),
    /** Whose practice policies the engine follows: a JSON object of Ed25519 keys in base64url, by name. */
    trustedPolicyKeys: setting('VITE_TRUSTED_POLICY_KEYS') || '{}',
    webOrigin: setting('VITE_WEB_ORIGIN') || (apiOrigin ? '' : pageOrigin),
    fallbackWebOrigin: setting('VITE_FALLBACK_WEB_ORIGIN') || pageOrigin,
  }
}

export const buildSettings = readBuildSettings(import.meta.env ?? {}, globalThis.location?.origin ?? 'http://localhost')
