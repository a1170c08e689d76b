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

/** Installs the worker; answers with what the device has then. */
async function install(fetch: (url: string) => Promise<Response>): Promise<string[]> {
  const cache = { put: vi.fn() }
  const waitUntil = vi.fn<(work: Promise<void>) => void>()
  const answer = async (url: string) => (url === '/' ? new Response(fresh) : fetch(url))
  await tell('install', { waitUntil }, answer, { open: async () => cache })
  await waitUntil.mock.calls[0]![0]
  return cache.put.mock.calls.map(([file]) => file)
}

it.each([
  ['a refusal', { status: 403 }],
  ['a page of its own', { headers: { 'Content-Type': 'text/html; charset=utf-8' } }],
])('keeps the other files though a filter puts %s in the place of one, and hears it out', async (_, init) => {
  const answers: Response[] = []
  const filtered = () => answers[answers.push(new Response('Accept our rules', init)) - 1]!
  const kept = await install(async (url) => (url === '/static/a.js' ? filtered() : new Response('run()')))
  expect(kept.sort()).toEqual(['/', '/look.js', '/static/b.js'])
  expect(answers.every(({ bodyUsed }) => bodyUsed)).toBe(true)
})

it('asks again for a file that a bad line has lost', async () => {
  const fetch = vi.fn(async () => new Response('run()')).mockRejectedValueOnce(new TypeError('Failed to fetch'))
  expect((await install(fetch)).slice(0, 2)).toEqual(['/static/b.js', '/static/a.js'])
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
  ['is a page of a filter', async () => new Response('<p>', { headers: { 'Content-Type': 'text/html' } }), kept],
  ['does not come soon', () => new Promise(() => {}), kept],
])('opens a newer build whose script %s, or what it has', async (_, script, shown) => {
  const { setTimeout } = globalThis
  vi.stubGlobal('setTimeout', (done: () => void, time: number, value: unknown) => setTimeout(done, time / 20, value))
  const fetch = (url: string) => (url.endsWith('.js') ? script() : Promise.resolve(new Response(fresh)))
  expect(await ask({ url: `${origin}/home`, mode: 'navigate' }, fetch)).toBe(shown)
})
