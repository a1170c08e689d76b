import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { ConnectivityKind } from '../../platform/connectivity.ts'
import { memoryFiles } from '../../platform/files.ts'
import { memoryPreferences, type PreferenceValue } from '../../platform/preferences.ts'
import { type FileReceiver, receiveInMemory } from './file-receiver.ts'
import type { OfflineWeightsEntry } from './manifest.ts'
import { receiveFile } from './receive-file.ts'
import { WeightsFiles } from './weights-files.ts'

const content = Uint8Array.from({ length: 5000 }, (_, index) => index % 251)
const entry: OfflineWeightsEntry = {
  level: 'advanced',
  elo: 1,
  visits: 2,
  file: 'a.gz',
  bytes: content.length,
  sha256: bytesToHex(sha256(content)),
  url: 'https://kaloran.example/a.gz',
}
const ready = 'support/katago/models/a.gz'
const part = `${ready}.part`

interface Server {
  /** Sends so many bytes of what was asked for, then breaks off, or ends when `endsQuietly`. */
  readonly cutAfter?: number
  readonly endsQuietly?: boolean
  readonly knowsRanges?: boolean
  readonly status?: number
  readonly body?: Uint8Array<ArrayBuffer>
  /** Sends nothing more after the first piece. */
  readonly stalls?: boolean
}

const asked: (string | null)[] = []

/** A server for the next request; it sends pieces of a thousand bytes. */
function serve(server: Server = {}) {
  const { cutAfter = Infinity, endsQuietly, knowsRanges = true, status, body = content, stalls } = server
  vi.stubGlobal('fetch', async (_url: string, { headers, signal }: RequestInit) => {
    const range = new Headers(headers).get('Range')
    asked.push(range)
    const offset = range && knowsRanges ? Number(/\d+/.exec(range)) : 0
    const sent = body.subarray(offset, offset + cutAfter)
    let at = 0
    const stream = new ReadableStream<Uint8Array>({
      start: (controller) => signal?.addEventListener('abort', () => controller.error(signal.reason)),
      pull(controller) {
        if (stalls && at > 0) return new Promise(() => {})
        if (at < sent.length) {
          controller.enqueue(sent.slice(at, at + 1000))
          at += 1000
        } else if (cutAfter < Infinity && !endsQuietly) controller.error(new Error('connection reset'))
        else controller.close()
      },
    })
    return new Response(stream, { status: status ?? (offset > 0 ? 206 : 200) })
  })
}

interface Device {
  readonly network?: ConnectivityKind
  readonly settings?: Record<string, PreferenceValue>
  readonly receive?: FileReceiver
}

function device({ network = 'wifi', settings, receive }: Device = {}) {
  const files = memoryFiles()
  const connectivity = { read: async () => network, listen: () => () => {} }
  const weights = new WeightsFiles(files, receive ?? receiveInMemory(files), memoryPreferences(settings), connectivity)
  return { files, weights }
}

/** How a download ends, in a word. */
const outcomeOf = (download: Promise<void>) =>
  download.then(
    () => 'ready',
    (error) => error.kind ?? String(error),
  )

afterEach(() => {
  asked.length = 0
  vi.unstubAllGlobals()
  vi.useRealTimers()
})

describe('a download', () => {
  it.each([0, 1, 1000, 4999])('that is cut after %d bytes goes on from there', async (cutAfter) => {
    const { files, weights } = device()
    serve({ cutAfter })
    expect(await outcomeOf(weights.downloadOfflineWeights(entry))).toBe('network')
    expect(await files.size(part)).toBe(cutAfter)
    expect(await weights.offlineWeightState(entry)).toBe('partial')
    serve()
    const progress: number[] = []
    await weights.downloadOfflineWeights(entry, { onProgress: (share) => progress.push(share) })
    expect(asked).toEqual([null, cutAfter ? `bytes=${cutAfter}-` : null])
    expect(await files.readBytes(ready)).toEqual(content)
    expect(await files.size(part)).toBeUndefined()
    expect(progress.at(-1)).toBe(1)
    expect(await weights.offlineWeightState(entry)).toBe('ready')
  })

  it.each<[string, Uint8Array, Server, string, number | undefined]>([
    ['a server without ranges', content.slice(0, 1000), { knowsRanges: false }, 'ready', undefined],
    ['a part of the whole size', new Uint8Array(5000), {}, 'ready', undefined],
    ['a damaged part', new Uint8Array(1000), {}, 'corrupted', undefined],
    ['too many bytes', content.slice(0, 1000), { body: new Uint8Array(6000) }, 'corrupted', undefined],
    ['too few bytes', content.slice(0, 1000), { cutAfter: 3999, endsQuietly: true }, 'network', 4999],
    ['a refusal', content.slice(0, 1000), { status: 503 }, 'network', 1000],
  ])('ends well or badly with %s', async (_, begun, server, outcome, left) => {
    const { files, weights } = device()
    await files.write(part, begun.slice())
    serve(server)
    expect(await outcomeOf(weights.downloadOfflineWeights(entry))).toBe(outcome)
    expect(await files.size(part)).toBe(left)
    expect(await weights.existingWeightsPath(entry.file)).toBe(outcome === 'ready' ? ready : undefined)
  })

  it('says how far it came', async () => {
    serve({ cutAfter: 4999, endsQuietly: true })
    await expect(device().weights.downloadOfflineWeights(entry)).rejects.toThrow(
      'a.gz 只下到 4999/5000 字节，已保留进度',
    )
  })

  it('replaces a file of another size only when it is complete', async () => {
    const { files, weights } = device()
    await files.write(ready, 'old')
    expect(await weights.offlineWeightState(entry)).toBe('missing')
    serve({ cutAfter: 1000 })
    await outcomeOf(weights.downloadOfflineWeights(entry))
    expect(await files.readText(ready)).toBe('old')
    serve()
    await weights.downloadOfflineWeights(entry)
    expect(await files.readBytes(ready)).toEqual(content)
  })

  it('gives up when nothing more comes', async () => {
    vi.useFakeTimers()
    serve({ stalls: true })
    const end = outcomeOf(device().weights.downloadOfflineWeights(entry))
    await vi.advanceTimersByTimeAsync(300_000)
    expect(await end).toBe('network')
  })

  it.each(['throws', 'takes less'])('tells of a full disk that %s', async (way) => {
    const part = {
      getSize: () => 0,
      read: () => 0,
      truncate() {},
      write: (bytes: Uint8Array) => {
        if (way === 'throws') throw new DOMException('', 'QuotaExceededError')
        return bytes.length - 1
      },
    }
    serve()
    expect(await outcomeOf(receiveFile(part, entry))).toBe('storage')
  })
})

it('is copied when the device has the same file for something else', async () => {
  const { files, weights } = device()
  await files.write('support/ai_practice/models/one/model.gz', content)
  serve()
  await weights.downloadOfflineWeights(entry)
  expect([await files.readBytes(ready), asked]).toEqual([content, []])
})

describe('on mobile data', () => {
  const own = 'offline_ai_wifi_only'
  const shared = 'ai_practice.resources.wifi_only.v1'
  it.each<[Record<string, PreferenceValue>, ConnectivityKind, string]>([
    [{}, 'mobile', 'wifiRequired'],
    [{}, 'ethernet', 'ready'],
    [{}, 'none', 'ready'],
    [{ [shared]: true }, 'mobile', 'wifiRequired'],
    [{ [shared]: false }, 'mobile', 'ready'],
    [{ [own]: false }, 'mobile', 'ready'],
    [{ [own]: false, [shared]: true }, 'mobile', 'wifiRequired'],
  ])('with the settings %o on %s: %s', async (settings, network, outcome) => {
    serve()
    expect(await outcomeOf(device({ settings, network }).weights.downloadOfflineWeights(entry))).toBe(outcome)
    expect(asked).toHaveLength(outcome === 'ready' ? 1 : 0)
  })

  it('a file that is there is ready all the same', async () => {
    const { files, weights } = device({ network: 'mobile' })
    await files.write(ready, content)
    await weights.downloadOfflineWeights(entry)
  })
})

describe('several callers', () => {
  /** A transfer that the test ends. */
  function heldTransfer() {
    const transfers: { signal: AbortSignal; tell: (share: number) => void; finish: () => void }[] = []
    const receive: FileReceiver = (path, _wanted, { signal, onProgress }) =>
      new Promise((resolve, reject) => {
        signal!.addEventListener('abort', () => reject(new Error('stopped')))
        const finish = () => void files.write(path, content).then(resolve)
        transfers.push({ signal: signal!, tell: (share) => onProgress?.(share), finish })
      })
    const { files, weights } = device({ receive })
    const join = async (signal?: AbortSignal) => {
      const heard: number[] = []
      const end = outcomeOf(weights.downloadOfflineWeights(entry, { signal, onProgress: (share) => heard.push(share) }))
      await new Promise((resolve) => setTimeout(resolve, 5))
      return { heard, end }
    }
    return { transfers, join }
  }

  it('share one transfer, and leaving ends it only for oneself', async () => {
    const { transfers, join } = heldTransfer()
    const leave = new AbortController()
    const first = await join(leave.signal)
    transfers[0]!.tell(0.25)
    const second = await join()
    leave.abort()
    expect(await first.end).toBe('network')
    transfers[0]!.tell(0.5)
    transfers[0]!.finish()
    expect(await second.end).toBe('ready')
    expect([transfers.length, first.heard, second.heard]).toEqual([1, [0.25], [0.5]])
  })

  it('end the transfer when the last one leaves; the next one starts again', async () => {
    const { transfers, join } = heldTransfer()
    const leave = new AbortController()
    const all = [await join(leave.signal), await join(leave.signal)]
    leave.abort()
    const next = await join()
    expect(await Promise.all(all.map(({ end }) => end))).toEqual(['network', 'network'])
    expect(transfers.map(({ signal }) => signal.aborted)).toEqual([true, false])
    transfers[1]!.finish()
    expect(await next.end).toBe('ready')
  })
})
