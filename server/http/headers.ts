import type { ServerResponse } from 'node:http'
import type { Client } from '../context.ts'
import type { Region } from '../region.ts'
import { originOf } from '../regions/regions.ts'
import { contentRules } from './content-rules.ts'

/** Tells browsers what the app's pages may do, and that nobody else may frame them. */
export function protectPages({ all }: Region, client: Client, response: ServerResponse): void {
  const rules = contentRules(all.map((region) => originOf(region, client)))
  response.setHeader('Content-Security-Policy', `${rules}; frame-ancestors 'none'`)
  response.setHeader('X-Content-Type-Options', 'nosniff')
  response.setHeader('Referrer-Policy', 'same-origin')
  if (client.secure) response.setHeader('Strict-Transport-Security', 'max-age=31536000')
}
