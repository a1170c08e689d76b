/** What the app's pages may do: only what the app does itself. `origins`: where the backend answers. */
export function contentRules(origins: readonly string[]): string {
  const policy = {
    'default-src': "'self'",
    // The engine's arithmetic is WebAssembly, and several times slower without.
    'script-src': "'self' 'wasm-unsafe-eval'",
    'connect-src': ["'self'", ...origins, ...origins.map((origin) => origin.replace(/^http/, 'ws'))],
    'img-src': ["'self' data: blob:", ...origins],
    'media-src': ["'self' data: blob:", ...origins],
    'style-src': "'self' 'unsafe-inline'",
    'worker-src': "'self' blob:",
    'object-src': "'none'",
    'base-uri': "'none'",
    'form-action': "'self'",
  }
  return Object.entries(policy)
    .map(([name, sources]) => [name, sources].flat().join(' '))
    .join('; ')
}
