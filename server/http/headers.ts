import type { ServerResponse } from 'node:http'
import type { Context } from '../context.ts'
import { originOf } from '../regions/regions.ts'
import { contentRules } from './content-rules.ts'

/** Tells browsers what the app's pages may do, and that nobody else may frame them. */
export function protectPages({ region, client }: Context, response: ServerResponse): void {
  const rules = contentRules(region.all.map((other) => originOf(other, client)))
  response.setHeader('Content-Security-Policy', `${rules}; frame-ancestors 'none'`)
  response.setHeader('X-Content-Type-Options', 'nosniff')
  response.setHeader('Referrer-Policy', 'same-origin')
  if (client.secure) response.setHeader('Strict-Transport-Security', 'max-age=31536000')
}
