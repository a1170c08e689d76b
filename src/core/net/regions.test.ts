import { describe, expect, it, vi } from 'vitest'
import { memoryPreferences } from '../platform/preferences.ts'
import { readBuildSettings } from './build-settings.ts'
import {
  builtInEndpoints,
  CurrentRegionEndpoints,
  isAcceptableStoredEndpoints,
  parseRegionEndpoints,
  type RegionEndpoints,
} from './endpoints.ts'
import { environmentOfUrl } from './hosts.ts'
import { RegionService } from './regions.ts'
import { type TestAnswer, testBackend } from './test-backend.ts'
import { resolveWebOrigin } from './web-origin.ts'

const region = (id: string, host = `${id}.kaloran.example`): RegionEndpoints => ({
  id,
  apiOrigin: `https://${host}`,
  wsUrl: `wss://${host}/graphql/ws`,
})
const sg = region('sg-main')
const us = region('us-west')

describe('endpoints', () => {
  it('are read without a slash at the end', () =>
    expect(parseRegionEndpoints({ ...sg, apiOrigin: `${sg.apiOrigin}/`, probeUrl: ' ' })).toEqual(sg))

  it.each([
    ['a name of 33 characters', { ...sg, id: 'a'.repeat(33) }],
    ['a name that begins with a digit', { ...sg, id: '1a' }],
    ['another kind of origin', { ...sg, apiOrigin: 'ftp://sg.kaloran.example' }],
    ['a live address that is none', { ...sg, wsUrl: 'https://sg.kaloran.example' }],
    ['a missing member', { id: 'a' }],
    ['no object', 'sg-main'],
  ])('are refused for %s', (_, json) => expect(parseRegionEndpoints(json)).toBeUndefined())

  it.each([
    ['https://api.kaloran.example', 'wss://api.kaloran.example/graphql/ws'],
    ['http://localhost:4100', 'ws://localhost:4101/graphql/ws'],
    ['http://localhost:80/', 'ws://localhost/graphql/ws'],
    ['http://localhost:4200', 'ws://localhost:4200/graphql/ws'],
  ])('of %s have live events at %s', (origin, wsUrl) => expect(builtInEndpoints(origin).wsUrl).toBe(wsUrl))

  it.each([
    ['https://api.kaloran.example', sg, true],
    ['https://api.kaloran.example', { ...sg, probeUrl: 'http://sg.kaloran.example' }, false],
    ['https://api.kaloran.example', region('x', 'kaloran.example.evil.test'), false],
    ['https://api.kaloran.example', region('x', 'notkaloran.example'), false],
    ['https://api.kaloran.example', region('x', '10.1.2.3'), false],
    ['https://api.kaloran.example', { ...sg, apiOrigin: 'http://sg.kaloran.example' }, false],
    ['http://localhost:4200', { id: 'a', apiOrigin: 'http://localhost:4201', wsUrl: 'ws://localhost:4201/w' }, true],
    ['http://localhost:4200', sg, false],
  ])('built in as %s accept %o: %s', (origin, candidate, accepted) =>
    expect(isAcceptableStoredEndpoints(builtInEndpoints(origin), candidate)).toBe(accepted),
  )

  it('survive a restart, unless they are spoilt', async () => {
    const preferences = memoryPreferences()
    const builtIn = builtInEndpoints('https://api.kaloran.example')
    await new CurrentRegionEndpoints(preferences, builtIn).apply(us)
    const next = new CurrentRegionEndpoints(preferences, builtIn)
    await next.restore()
    expect([next.value, next.isHomeKnown]).toEqual([us, true])
    await preferences.write('app.home_region_endpoint.v1', '{"id":')
    const last = new CurrentRegionEndpoints(preferences, builtIn)
    await last.restore()
    expect([last.value, last.isHomeKnown]).toEqual([builtIn, false])
  })

  it('change with those of another window, whose tokens are used here too', async () => {
    const { api, sent, preferences } = testBackend(() => ({ data: { hello: 'hi' } }))
    const ask = () => api.postGraphqlEnvelope({ operationName: 'hello', query: '{ hello }', variables: {} })
    await api.region.apply(sg)
    await ask()
    await new CurrentRegionEndpoints(preferences, api.region.value).apply(us)
    await ask()
    expect(sent.map(({ url }) => url)).toEqual([`${sg.apiOrigin}/graphql`, `${us.apiOrigin}/graphql`])
  })
})

it.each([
  ['https://kaloran.example', 'production'],
  ['https://a.test.kaloran.example.', 'test'],
  ['http://localhost:5173', 'test'],
  ['http://a.localhost', 'test'],
  ['http://[::1]:80', 'test'],
  ['http://172.16.0.1', 'test'],
  ['http://172.32.0.1', 'production'],
  ['nonsense', 'production'],
])('%s is a %s service', (url, environment) => expect(environmentOfUrl(url, 'test.kaloran.example')).toBe(environment))

describe('choosing a region', () => {
  const discovery = (...candidates: readonly unknown[]) => ({
    data: { regionDiscovery: { recommended: us, candidates } },
  })
  const cases: readonly [name: string, answer: TestAnswer, times: Record<string, number>, chosen: string][] = [
    ['takes the fastest', discovery(us, sg, { id: 'broken' }), { 'us-west': 120, 'sg-main': 80 }, 'sg-main'],
    [
      'keeps the first where the others are hardly faster',
      discovery(us, sg),
      { 'us-west': 99, 'sg-main': 80 },
      'us-west',
    ],
    ['takes the recommended when none answers', discovery(sg, us), {}, 'us-west'],
    ['takes the only one unasked', discovery(sg), {}, 'sg-main'],
    ['keeps the built-in one when the backend is gone', 503, {}, ''],
  ]
  it.each(cases)('%s', async (_, answer, times, chosen) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {})
    const { api } = testBackend(() => answer)
    const regions = new RegionService(api, async ({ id }) => times[id])
    await regions.discoverRegion(false)
    expect(api.region.value.id).toBe(chosen)
    vi.restoreAllMocks()
  })

  it('does not count how long a request waited for a free connection', async () => {
    const way = { [`${sg.apiOrigin}/healthz`]: 40, [`${us.apiOrigin}/healthz`]: 90 }
    vi.stubGlobal('fetch', async () => new Response())
    vi.spyOn(performance, 'getEntriesByName').mockImplementation((url) => {
      const startTime = performance.now()
      const requestStart = startTime + (url.startsWith(sg.apiOrigin) ? 1800 : 0)
      return [{ startTime, requestStart, responseStart: requestStart + way[url]! }] as never
    })
    const { api } = testBackend(() => discovery(us, sg))
    await new RegionService(api).discoverRegion(false)
    expect(api.region.value).toEqual(sg)
    vi.unstubAllGlobals()
    vi.restoreAllMocks()
  })

  it('takes the first of those at one address, whichever answers sooner', async () => {
    const [first, second] = [4200, 4201].map((port) => region(`at-${port}`, `kaloran.example:${port}`))
    const { api } = testBackend(() => discovery(us, first, second))
    const times: Record<string, number> = { 'us-west': 200, 'at-4200': 90, 'at-4201': 40 }
    await new RegionService(api, async ({ id }) => times[id]).discoverRegion(false)
    expect(api.region.value).toEqual(first)
  })

  it('offers the others at every start, and keeps the one of the last run', async () => {
    const { api } = testBackend(() => discovery(us, sg))
    await api.region.apply(sg)
    const regions = new RegionService(api, async () => 1)
    await regions.discoverRegion(false)
    expect(regions.knownRegionCandidates).toEqual([us, sg])
    expect(api.region.value).toEqual(sg)
  })

  it.each([
    ['a newcomer', false, undefined, us],
    ['somebody without an account who was here before', false, sg, us],
    ['somebody signed in', true, sg, sg],
  ])('lets an invitation lead %s', async (_, isSignedIn, before, after) => {
    const { api } = testBackend(() => discovery(sg, us))
    if (before) await api.region.apply(before)
    const regions = new RegionService(api, async ({ id }) => (id === 'sg-main' ? 1 : 2))
    await regions.discoverRegion(isSignedIn, 'us-west')
    expect(api.region.value).toEqual(after)
  })

  it('leaves a person alone who signs in meanwhile', async () => {
    const { api } = testBackend(() => discovery(us, sg))
    const regions = new RegionService(api, async ({ id }) => {
      await api.region.apply(us)
      return id === 'sg-main' ? 1 : 2
    })
    await regions.discoverRegion(false)
    expect(api.region.value).toEqual(us)
  })

  it.each([
    ['asks for the account before a sign-in', [sg, us], 'us-west'],
    ['asks nothing where there is only one', [sg], 'sg-main'],
  ])('%s', async (_, candidates, chosen) => {
    const { api } = testBackend(({ operationName, variables }) =>
      operationName === 'regionDiscovery'
        ? discovery(...candidates)
        : { data: { lookupAccountRegion: variables.email === 'a@b.example' ? us : null } },
    )
    const regions = new RegionService(api, async ({ id }) => (id === 'sg-main' ? 1 : 2))
    await regions.discoverRegion(false)
    await regions.lookupRegionForEmail(' a@b.example ')
    expect(api.region.value.id).toBe(chosen)
  })
})

it.each([
  ['https://API.sg.kaloran.example.', '', 'https://www.kaloran.example'],
  ['https://api.kaloran.example', 'https://go.example//', 'https://go.example'],
  ['http://api.kaloran.example', '', 'https://fallback.example'],
  ['https://10.0.0.1', '', 'https://fallback.example'],
  ['https://[::1]', '', 'https://fallback.example'],
  ['https://localhost', '', 'https://fallback.example'],
])('the website of %s, configured as "%s", is %s', (apiOrigin, webOrigin, expected) =>
  expect(resolveWebOrigin(apiOrigin, { webOrigin, fallbackWebOrigin: 'https://fallback.example' })).toBe(expected),
)

it.each([
  ['', 'https://play.kaloran.example', 'https://play.kaloran.example'],
  ['https://api.kaloran.example', 'https://localhost', 'https://www.kaloran.example'],
])('built to call "%s", the page of %s links to %s', (apiOrigin, pageOrigin, expected) => {
  const settings = readBuildSettings({ VITE_API_ORIGIN: apiOrigin }, pageOrigin)
  expect(resolveWebOrigin(settings.apiOrigin, settings)).toBe(expected)
})
