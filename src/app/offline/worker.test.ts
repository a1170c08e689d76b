import { expect, it, onTestFinished, vi } from 'vitest'

it('shows a picture that a full device cannot keep', async () => {
  onTestFinished(() => void vi.unstubAllGlobals())
  const listeners = new Map<string, (event: object) => void>()
  const full = () => Promise.reject(new DOMException('No room', 'QuotaExceededError'))
  const nothing = async () => undefined
  vi.stubGlobal('__APP_VERSION__', '1')
  vi.stubGlobal('location', { origin: 'https://kaloran.test' })
  vi.stubGlobal('addEventListener', (name: string, listener: () => void) => listeners.set(name, listener))
  vi.stubGlobal('caches', { match: nothing, open: async () => ({ match: nothing, put: full }) })
  vi.stubGlobal('fetch', async () => new Response('picture'))
  await import('./worker.ts')
  const respondWith = vi.fn<(answer: Promise<Response>) => void>()
  listeners.get('fetch')!({ request: new Request('https://kaloran.test/assets/coach.webp'), respondWith })
  expect(await (await respondWith.mock.calls[0]![0]).text()).toBe('picture')
})
