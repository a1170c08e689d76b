import type { JsonMap } from '../json.ts'
import { memoryPreferences } from '../platform/preferences.ts'
import { memorySecureStore } from '../platform/secure-store.ts'
import { ApiClient } from './api-client.ts'
import { ClientIdentity } from './client-identity.ts'
import { builtInEndpoints, CurrentRegionEndpoints } from './endpoints.ts'
import { ApiRequestError, type GraphQlEnvelope } from './failure.ts'

export interface SentRequest extends GraphQlEnvelope {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
}

/** What the backend says: an answer's body, a text that is none, or another HTTP status. */
export type TestAnswer = JsonMap | string | number

export function refusal(code: string, extensions: JsonMap = {}, message = 'No'): JsonMap {
  return { errors: [{ message, extensions: { code, ...extensions } }] }
}

/** What a request ends with when the network is gone. */
export const noAnswer = new ApiRequestError('connectionError', 'No route', {
  path: '/graphql',
  headers: {},
  body: { operationName: 'hello', query: '', variables: {} },
})

/** An access token as the backend makes them. */
export function accessToken(claims: JsonMap): string {
  return `h.${btoa(JSON.stringify(claims)).replaceAll('=', '')}.s`
}

/** A client whose backend is a function of the test; it tells what it was sent. */
export function testBackend(
  answer: (request: SentRequest) => TestAnswer | Promise<TestAnswer>,
  secrets: Readonly<Record<string, string>> = {},
) {
  const sent: SentRequest[] = []
  const preferences = memoryPreferences()
  const region = new CurrentRegionEndpoints(preferences, builtInEndpoints('https://api.kaloran.example'))
  const identity = new ClientIdentity(
    preferences,
    { read: async () => ({ manufacturer: 'XIAOMI', brand: '', model: '13T' }) },
    {
      read: async () => ({
        channel: 'WEBSITE',
        isTestFlight: false,
        versionCode: 70,
        versionName: '1.3',
        supportedAbis: [],
      }),
    },
  )
  const api = new ApiClient(region, identity, memorySecureStore(secrets), {
    async post(url, headers, text) {
      const request = { ...(JSON.parse(text) as GraphQlEnvelope), url, headers }
      sent.push(request)
      const body = await answer(request)
      if (typeof body === 'number') return { status: body, headers: {}, text: '{"message":"Broken"}' }
      return { status: 200, headers: {}, text: typeof body === 'string' ? body : JSON.stringify(body) }
    },
  })
  return { api, sent, preferences }
}
