import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { RemoteImageCache } from './remote-image-cache.ts'

const mebibyte = 1024 * 1024
const day = 24 * 60 * 60 * 1000
const url = 'https://images.example/a.png'

/** Keeps answers as a browser's cache does. */
class MemoryCache {
  readonly kept = new Map<string, Response>()
  match = async (request: string | Request) => this.kept.get(address(request))?.clone()
  put = async (request: string, response: Response) => void this.kept.set(request, response)
  delete = async (request: string | Request) => this.kept.delete(address(request))
  keys = async () => [...this.kept.keys()].map((kept) => new Request(kept))

  keep(name: string, size: number, usedDaysAgo: number) {
    const headers = { 'content-length': `${size}`, 'x-used-at': `${Date.now() - usedDaysAgo * day}` }
    this.kept.set(`https://images.example/${name}`, new Response('old', { headers }))
  }

  get names() {
    return [...this.kept.keys()].map((kept) => kept.slice('https://images.example/'.length)).sort()
  }
}

const address = (request: string | Request) => (typeof request === 'string' ? request : request.url)

let store: MemoryCache
let download: ReturnType<typeof vi.fn<typeof fetch>>
let cache: RemoteImageCache

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  store = new MemoryCache()
  download = vi.fn<typeof fetch>(async () => new Response(new Uint8Array(8)))
  cache = new RemoteImageCache(async () => store as unknown as Cache, download)
})
afterEach(() => vi.useRealTimers())

test('everybody who asks for a picture shares one download, later ones take the kept file', async () => {
  const [first, second] = await Promise.all([cache.fileFor(url), cache.fileFor(url)])
  expect([first.size, second.size, (await cache.fileFor(url)).size]).toEqual([8, 8, 8])
  expect(download).toHaveBeenCalledTimes(1)
})

test.each([
  ['an error page', () => new Response('Not here', { status: 404 })],
  ['an empty answer', () => new Response(new Uint8Array())],
  ['more than 5 MiB', () => new Response(new Uint8Array(5 * mebibyte + 1))],
])('%s is refused, not kept, and asked for again', async (_, answer) => {
  download.mockImplementation(async () => answer())
  await expect(cache.fileFor(url)).rejects.toThrow(url)
  await expect(cache.fileFor(url)).rejects.toThrow(url)
  expect(store.kept.size).toBe(0)
  expect(download).toHaveBeenCalledTimes(2)
})

test('exactly 5 MiB are kept', async () => {
  download.mockImplementation(async () => new Response(new Uint8Array(5 * mebibyte)))
  await cache.fileFor(url)
  expect(store.kept.has(url)).toBe(true)
})

test('reading stops as soon as an answer is too long', async () => {
  let sent = 0
  const endless = new ReadableStream({
    pull(controller) {
      sent++
      controller.enqueue(new Uint8Array(mebibyte))
    },
  })
  download.mockImplementation(async () => new Response(endless))
  await expect(cache.fileFor(url)).rejects.toThrow('too large')
  expect(sent).toBeLessThan(9)
})

test('old files go, then the longest unused until 100 MiB are left', async () => {
  store.keep('forgotten', 1, 31)
  store.keep('older', 60 * mebibyte, 20)
  store.keep('newer', 40 * mebibyte, 10)
  store.keep('today', 60 * mebibyte - 8, 0)
  await cache.fileFor(url)
  await expect.poll(() => store.names).toEqual(['a.png', 'newer', 'today'])
})

test('showing a picture keeps it young', async () => {
  store.keep('a.png', 3, 29)
  await cache.fileFor(url)
  expect(Number(store.kept.get(url)?.headers.get('x-used-at'))).toBe(Date.now())
})

test('without a place to keep files pictures still show', async () => {
  cache = new RemoteImageCache(() => Promise.reject(new Error('Private window')), download)
  expect((await cache.fileFor(url)).size).toBe(8)
})
