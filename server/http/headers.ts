import type { ServerResponse } from 'node:http'
import type { Client } from '../context.ts'
import type { Region } from '../region.ts'
import { originOf } from '../regions/regions.ts'

/** Tells browsers what the app's pages may do: only what the app does itself, and in nobody else's frame. */
export function protectPages({ all }: Region, client: Client, response: ServerResponse): void {
  const origins = all.map((region) => originOf(region, client))
  const policy = {
    'default-src': "'self'",
    // The engine's arithmetic is WebAssembly, and several times slower without.
    'script-src': "'self' 'wasm-unsafe-eval'",
    'connect-src': ["'self'", ...origins, ...origins.map((origin) => origin.replace(/^http/, 'ws'))],
    'img-src': ["'self' data: blob:", ...origins],
    'media-src': "'self' data: blob:",
    'style-src': "'self' 'unsafe-inline'",
    'worker-src': "'self' blob:",
    'object-src': "'none'",
    'base-uri': "'none'",
    'form-action': "'self'",
    'frame-ancestors': "'none'",
  }
  response.setHeader(
    'Content-Security-Policy',
    Object.entries(policy)
      .map(([name, sources]) => [name, sources].flat().join(' '))
      .join('; '),
  )
  response.setHeader('X-Content-Type-Options', 'nosniff')
  response.setHeader('Referrer-Policy', 'same-origin')
  if (client.secure) response.setHeader('Strict-Transport-Security', 'max-age=31536000')
}
