import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { OfflineWeightException } from './failure.ts'

/** A file that grows while it arrives: what a worker has in hand of the device's private files. */
export interface GrowingFile {
  getSize(): number
  read(target: Uint8Array, options: { readonly at: number }): number
  write(bytes: Uint8Array, options: { readonly at: number }): number
  truncate(size: number): void
}

export interface WantedFile {
  readonly url: string
  /** Its name in messages. */
  readonly file: string
  readonly bytes: number
  readonly sha256: string
  /** Addresses that may answer, also after redirects; any without it. */
  readonly from?: RegExp | undefined
  /** After so many milliseconds without a byte it is given up. */
  readonly silenceLimit?: number | undefined
}

export interface ReceiveOptions {
  readonly signal?: AbortSignal
  /** Hears how much has come, from 0 to 1. */
  readonly onProgress?: (share: number) => void
}

const usualSilenceLimit = 300_000

/**
 * Fetches what is missing of a file and checks it; throws an `OfflineWeightException` when it is not whole and right
 * afterwards. A transfer that broke off goes on from there the next time.
 */
export async function receiveFile(part: GrowingFile, wanted: WantedFile, options: ReceiveOptions = {}): Promise<void> {
  const { file, bytes } = wanted
  const received = await transfer(part, wanted, options)
  if (received < bytes) {
    throw new OfflineWeightException('network', `${file} 只下到 ${received}/${bytes} 字节，已保留进度`)
  }
  if (received !== bytes || fileSha256Hex(part) !== wanted.sha256) {
    part.truncate(0)
    throw new OfflineWeightException('corrupted', `${file} 校验失败，已丢弃`)
  }
}

async function transfer(
  part: GrowingFile,
  { url, bytes, from, silenceLimit = usualSilenceLimit }: WantedFile,
  { signal, onProgress }: ReceiveOptions,
) {
  const silence = silenceAlarm(signal, silenceLimit)
  try {
    const offset = part.getSize() < bytes ? part.getSize() : 0
    const response = await fetch(url, {
      signal: silence.signal,
      headers: offset > 0 ? { Range: `bytes=${offset}-` } : {},
      credentials: 'omit',
      cache: 'no-store',
    }).catch(networkFailure('网络错误'))
    if (response.status !== 200 && response.status !== 206) {
      throw new OfflineWeightException('network', `${url} answers ${response.status}`)
    }
    if (from && !from.test(response.url)) {
      part.truncate(0)
      throw new OfflineWeightException('corrupted', `${response.url} may not answer for ${url}`)
    }
    // A server that knows no ranges sends all of it again.
    let received = response.status === 206 ? offset : 0
    part.truncate(received)
    const reader = response.body!.getReader()
    for (;;) {
      const { done, value } = await reader.read().catch(networkFailure('下载中断'))
      if (done) return received
      silence.reset()
      write(part, value, received)
      received += value.length
      onProgress?.(Math.min(received / bytes, 1))
    }
  } finally {
    silence.stop()
  }
}

function networkFailure(fallback: string) {
  return (error: unknown): never => {
    throw new OfflineWeightException('network', (error instanceof Error && error.message) || fallback)
  }
}

/** A full disk may throw, or take less than it was given. */
function write(part: GrowingFile, bytes: Uint8Array, at: number) {
  let written = 0
  let reason = '存储空间不足'
  try {
    written = part.write(bytes, { at })
  } catch (error) {
    reason = String(error)
  }
  if (written < bytes.length) throw new OfflineWeightException('storage', reason)
}

/** Aborts with the caller's signal, and when nothing has come for too long. */
function silenceAlarm(signal: AbortSignal | undefined, limit: number) {
  const alarm = new AbortController()
  const abort = () => alarm.abort(signal?.reason)
  const ring = () => alarm.abort(new Error('The server went silent'))
  let timer = setTimeout(ring, limit)
  if (signal?.aborted) abort()
  signal?.addEventListener('abort', abort)
  return {
    signal: alarm.signal,
    reset() {
      clearTimeout(timer)
      timer = setTimeout(ring, limit)
    },
    /** Also drops what still comes after a failure. */
    stop() {
      clearTimeout(timer)
      signal?.removeEventListener('abort', abort)
      alarm.abort()
    },
  }
}

/** The digest of a file of any size, in lower-case hexadecimal; call it in a worker. */
export function fileSha256Hex(file: Pick<GrowingFile, 'getSize' | 'read'>): string {
  const hash = sha256.create()
  const block = new Uint8Array(1 << 20)
  const size = file.getSize()
  for (let at = 0; at < size; ) {
    const length = file.read(block, { at })
    if (length === 0) break
    hash.update(block.subarray(0, length))
    at += length
  }
  return bytesToHex(hash.digest())
}
