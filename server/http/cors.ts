import type { IncomingMessage, ServerResponse } from 'node:http'
import { hostName } from '../context.ts'
import type { Region } from '../region.ts'

/** Pages inside the native shells. */
const shells = ['https://localhost', 'capacitor://localhost']

function isAllowed({ settings, all }: Region, origin: string, host: string): boolean {
  if (shells.includes(origin) || settings.allowedOrigins.includes(origin)) return true
  if (all.some((region) => region.origin === origin)) return true
  // Regions without an address of their own differ from the called one in the port only; so does a development server.
  const named = all.every((region) => region.origin)
  return !named && URL.canParse(origin) && new URL(origin).hostname === hostName(host)
}

/** Lets the app's other homes call this region. True when the request was only the question whether it may. */
export function allowOtherOrigins(region: Region, request: IncomingMessage, response: ServerResponse): boolean {
  const { origin, host = '' } = request.headers
  response.setHeader('Vary', 'Origin')
  if (origin && isAllowed(region, origin, host)) {
    response.setHeader('Access-Control-Allow-Origin', origin)
    response.setHeader('Access-Control-Expose-Headers', 'X-Request-Id')
    // For the choice of the nearest region.
    response.setHeader('Timing-Allow-Origin', origin)
  }
  if (request.method !== 'OPTIONS') return false
  response.writeHead(204, {
    'Access-Control-Allow-Methods': 'GET, POST, PUT',
    'Access-Control-Allow-Headers': request.headers['access-control-request-headers'] ?? '',
    'Access-Control-Max-Age': '86400',
  })
  response.end()
  return true
}
