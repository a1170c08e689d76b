import { provider } from '../../container.ts'
import { type Files, filesProvider, keepsPrivateFiles } from '../../platform/files.ts'
import { OfflineWeightException } from './failure.ts'
import { type GrowingFile, type ReceiveOptions, receiveFile, type WantedFile } from './receive-file.ts'
import type { ReceiveOrder, ReceiveReport } from './receive-file.worker.ts'

/** Completes the file at `path`, which may already hold a part of it. */
export type FileReceiver = (path: string, wanted: WantedFile, options: ReceiveOptions) => Promise<void>

/** Writes piece by piece, so that nothing is lost when the app ends in the middle. */
const receiveInWorker: FileReceiver = (path, wanted, { signal, onProgress }) => {
  signal?.throwIfAborted()
  const worker = new Worker(new URL('./receive-file.worker.ts', import.meta.url), { type: 'module' })
  const received = new Promise<void>((resolve, reject) => {
    const fail = (message: string) => reject(new OfflineWeightException('network', message))
    worker.onerror = ({ message }) => fail(message ?? '下载中断')
    worker.onmessage = ({ data: { progress, failure } }: MessageEvent<ReceiveReport>) => {
      if (progress !== undefined) onProgress?.(progress)
      else if (failure) reject(new OfflineWeightException(failure.kind, failure.message))
      else resolve()
    }
    signal?.addEventListener('abort', () => fail(String(signal.reason)), { once: true })
    const { url, file, bytes, sha256, from, silenceLimit } = wanted
    worker.postMessage({ path, url, file, bytes, sha256, from, silenceLimit } satisfies ReceiveOrder)
  })
  return received.finally(() => worker.terminate())
}

/** For browsers without private files, where a file is written as a whole. */
export function receiveInMemory(files: Files): FileReceiver {
  return async (path, wanted, options) => {
    const part = new MemoryFile(await files.readBytes(path))
    try {
      await receiveFile(part, wanted, options)
    } finally {
      await files.write(path, part.content)
    }
  }
}

class MemoryFile implements GrowingFile {
  constructor(public content = new Uint8Array()) {}

  getSize() {
    return this.content.length
  }

  read(target: Uint8Array, { at }: { at: number }) {
    const piece = this.content.subarray(at, at + target.length)
    target.set(piece)
    return piece.length
  }

  write(bytes: Uint8Array, { at }: { at: number }) {
    const grown = new Uint8Array(Math.max(this.content.length, at + bytes.length))
    grown.set(this.content)
    grown.set(bytes, at)
    this.content = grown
    return bytes.length
  }

  truncate(size: number) {
    this.content = this.content.slice(0, size)
  }
}

export const fileReceiverProvider = provider<FileReceiver>((get) => {
  const inMemory = receiveInMemory(get(filesProvider))
  return async (...given) => ((await keepsPrivateFiles()) ? receiveInWorker : inMemory)(...given)
})
