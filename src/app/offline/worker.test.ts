import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'

const origin = 'https://kaloran.test'
const kept = '<title>Kept</title>'
const fresh = '<script type="module" crossorigin src="/static/index-new.js"></script>'

/** Runs the worker on a device that has only the page of an older build, and asks it as the browser would. */
async function ask(request: object, fetch: (url: string) => Promise<Response>, caches: object = {}): Promise<string> {
  const listeners = new Map<string, (event: object) => void>()
  vi.stubGlobal('__APP_VERSION__', '1')
  vi.stubGlobal('location', { origin })
  vi.stubGlobal('addEventListener', (name: string, listener: () => void) => listeners.set(name, listener))
  vi.stubGlobal('caches', {
    match: async (file: unknown) => (file === '/' ? new Response(kept) : undefined),
    ...caches,
  })
  vi.stubGlobal('fetch', (asked: string | Request) => fetch(typeof asked === 'string' ? asked : asked.url))
  vi.resetModules()
  await import('./worker.ts')
  const respondWith = vi.fn<(answer: Promise<Response>) => void>()
  listeners.get('fetch')!({ request: { method: 'GET', headers: new Headers(), ...request }, respondWith })
  return (await respondWith.mock.calls[0]![0]).text()
}

beforeEach(() => onTestFinished(() => void vi.unstubAllGlobals()))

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
