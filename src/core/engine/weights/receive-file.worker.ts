import { locate, type PrivateFile } from '../../platform/private-files.ts'
import { OfflineWeightException, type OfflineWeightFailure } from './failure.ts'
import { receiveFile, type WantedFile } from './receive-file.ts'

export interface ReceiveOrder extends WantedFile {
  readonly path: string
}

export interface ReceiveReport {
  readonly progress?: number
  readonly failure?: { readonly kind: OfflineWeightFailure; readonly message: string }
}

const busyLimitMs = 5000

/** A file has one writer at a time. One that was just stopped, or another window, may still hold it. */
async function openPart(path: string) {
  const { folder, name } = await locate(path, { create: true })
  const file = (await folder.getFileHandle(name, { create: true })) as PrivateFile
  const giveUp = Date.now() + busyLimitMs
  for (;;) {
    try {
      return await file.createSyncAccessHandle()
    } catch (error) {
      const isBusy = error instanceof DOMException && error.name === 'NoModificationAllowedError'
      if (!isBusy || Date.now() > giveUp) throw error
      await new Promise((resolve) => setTimeout(resolve, 100))
    }
  }
}

self.onmessage = async ({ data: { path, ...wanted } }: MessageEvent<ReceiveOrder>) => {
  const report = (message: ReceiveReport) => self.postMessage(message)
  try {
    const part = await openPart(path)
    try {
      await receiveFile(part, wanted, { onProgress: (progress) => report({ progress }) })
      part.flush()
    } finally {
      part.close()
    }
    report({})
  } catch (error) {
    const kind = error instanceof OfflineWeightException ? error.kind : 'storage'
    report({ failure: { kind, message: error instanceof Error ? error.message : String(error) } })
  }
}
