import { provider } from '#core/container.ts'

const largestImage = 5 * 1024 * 1024
const largestCache = 100 * 1024 * 1024
const day = 24 * 60 * 60 * 1000
const longestUnused = 30 * day

const usedAt = 'x-used-at'
const sizeOf = 'content-length'

/**
 * Keeps pictures of the backend on the device, so that they show at once and without network.
 * What was not shown for 30 days goes, then the longest unused until 100 MiB are left.
 */
export class RemoteImageCache {
  private readonly loads = new Map<string, Promise<Blob>>()
  private store: Promise<Cache> | undefined

  constructor(
    private readonly open: () => Promise<Cache>,
    private readonly download: typeof fetch,
  ) {}

  /** The picture at `url`. Whoever asks while it loads shares the download. */
  fileFor(url: string): Promise<Blob> {
    let load = this.loads.get(url)
    if (!load) {
      load = this.find(url).finally(() => this.loads.delete(url))
      this.loads.set(url, load)
    }
    return load
  }

  /** For a kept file that turned out to be no picture. */
  async forget(url: string): Promise<void> {
    await (await this.opened())?.delete(url)
  }

  private async find(url: string): Promise<Blob> {
    const store = await this.opened()
    const kept = await store?.match(url)
    if (store && kept) {
      const image = await kept.blob()
      if (Date.now() - Number(kept.headers.get(usedAt)) > day) await this.keep(store, url, image)
      return image
    }
    const image = await readImage(await this.download(url), url)
    if (store) await this.keep(store, url, image)
    return image
  }

  /** A full disk or a private window keeps nothing, and the picture shows all the same. */
  private async keep(store: Cache, url: string, image: Blob): Promise<void> {
    const headers = { 'content-type': image.type, [sizeOf]: `${image.size}`, [usedAt]: `${Date.now()}` }
    await store.put(url, new Response(image, { headers })).catch(() => {})
  }

  private opened(): Promise<Cache | undefined> {
    if (!this.store) {
      this.store = this.open()
      this.store.then((store) => this.cleanUp(store)).catch(() => {})
    }
    return this.store.catch(() => undefined)
  }

  private async cleanUp(store: Cache): Promise<void> {
    const files = await Promise.all(
      (await store.keys()).map(async (request) => {
        const headers = (await store.match(request))?.headers
        return { request, size: Number(headers?.get(sizeOf)), used: Number(headers?.get(usedAt)) }
      }),
    )
    files.sort((a, b) => b.used - a.used)
    let total = 0
    for (const { request, size, used } of files) {
      total += size
      if (total > largestCache || Date.now() - used > longestUnused) await store.delete(request)
    }
  }
}

async function readImage(response: Response, url: string): Promise<Blob> {
  if (!response.ok) throw new Error(`No image at ${url}: ${response.status}`)
  const chunks: Uint8Array<ArrayBuffer>[] = []
  let size = 0
  for (const reader = response.body?.getReader(); reader; ) {
    const { done, value } = await reader.read()
    if (done) break
    size += value.length
    if (size > largestImage) {
      await reader.cancel()
      throw new Error(`Image too large: ${url}`)
    }
    chunks.push(value)
  }
  if (size === 0) throw new Error(`Empty image response: ${url}`)
  return new Blob(chunks, { type: response.headers.get('content-type') ?? '' })
}

export const remoteImageCacheProvider = provider(
  () =>
    new RemoteImageCache(
      async () => caches.open('remote_images'),
      (...request) => fetch(...request),
    ),
)
