import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'

const origin = 'https://kaloran.test'
const kept = '<title>Kept</title>'
const fresh = '<script type="module" crossorigin src="/static/index-new.js"></script>'

/** Runs the worker on a device that has only the page of an older build, and tells it something as the browser would. */
async function tell(name: string, event: object, fetch: (url: string) => Promise<Response>, caches: object = {}) {
  const listeners = new Map<string, (event: object) => void>()
  vi.stubGlobal('__APP_VERSION__', '1')
  vi.stubGlobal('__APP_FILES__', ['/static/a.js', '/static/b.js'])
  vi.stubGlobal('location', { origin })
  vi.stubGlobal('addEventListener', (name: string, listener: () => void) => listeners.set(name, listener))
  vi.stubGlobal('caches', {
    match: async (file: unknown) => (file === '/' ? new Response(kept) : undefined),
    ...caches,
  })
  vi.stubGlobal('fetch', (asked: string | Request) => fetch(typeof asked === 'string' ? asked : asked.url))
  vi.resetModules()
  await import('./worker.ts')
  listeners.get(name)!(event)
}

async function ask(request: object, ...device: [(url: string) => Promise<Response>, object?]): Promise<string> {
  const respondWith = vi.fn<(answer: Promise<Response>) => void>()
  await tell('fetch', { request: { method: 'GET', headers: new Headers(), ...request }, respondWith }, ...device)
  return (await respondWith.mock.calls[0]![0]).text()
}

beforeEach(() => onTestFinished(() => void vi.unstubAllGlobals()))

it('keeps the other files though a filter answers in the place of one, and hears it out', async () => {
  const refusal = new Response('Not at this school', { status: 403 })
  const cache = { put: vi.fn(), addAll: vi.fn() }
  const waitUntil = vi.fn<(work: Promise<void>) => void>()
  const fetch = async (url: string) => (url === '/static/a.js' ? refusal : new Response('run()'))
  await tell('install', { waitUntil }, fetch, { open: async () => cache })
  await waitUntil.mock.calls[0]![0]
  expect(cache.put.mock.calls.map(([file]) => file)).toEqual(['/static/b.js'])
  expect([cache.addAll.mock.calls, refusal.bodyUsed]).toEqual([[[['/', '/look.js']]], true])
})

it('asks again for a file that a bad line has lost', async () => {
  const cache = { put: vi.fn(), addAll: vi.fn() }
  const waitUntil = vi.fn<(work: Promise<void>) => void>()
  const fetch = vi.fn(async () => new Response('run()')).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  await tell('install', { waitUntil }, fetch, { open: async () => cache })
  await waitUntil.mock.calls[0]![0]
  expect(cache.put.mock.calls.map(([file]) => file)).toEqual(['/static/b.js', '/static/a.js'])
})

it('shows a picture that a full device cannot keep', async () => {
  const full = () => Promise.reject(new DOMException('No room', 'QuotaExceededError'))
  const nothing = async () => undefined
  const picture = { url: `${origin}/assets/coach.webp` }
  const caches = { match: nothing, open: async () => ({ match: nothing, put: full }) }
  expect(await ask(picture, async () => new Response('picture'), caches)).toBe('picture')
})

it.each<[what: string, script: () => Promise<Response>, shown: string]>([
  ['comes', async () => new Response('run()'), fresh],
  ['is lost with the line', () => Promise.reject(new TypeError('Failed to fetch')), kept],
  ['is not at that server yet', async () => new Response('', { status: 404 }), kept],
  ['does not come soon', () => new Promise(() => {}), kept],
])('opens a newer build whose script %s, or what it has', async (_, script, shown) => {
  const { setTimeout } = globalThis
  vi.stubGlobal('setTimeout', (done: () => void, time: number, value: unknown) => setTimeout(done, time / 20, value))
  const fetch = (url: string) => (url.endsWith('.js') ? script() : Promise.resolve(new Response(fresh)))
  expect(await ask({ url: `${origin}/home`, mode: 'navigate' }, fetch)).toBe(shown)
})
