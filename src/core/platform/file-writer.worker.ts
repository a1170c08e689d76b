import { whileReplacing } from './file-turns.ts'

export interface WriteOrder {
  readonly id: number
  readonly path: string
  readonly content: Uint8Array<ArrayBuffer>
}

export interface WriteReport {
  readonly id: number
  readonly failure?: string
}

/** What TypeScript does not know yet of files in a worker. */
interface PrivateFile extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{ write(content: Uint8Array): number; flush(): void; close(): void }>
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>
}

async function write(path: string, content: Uint8Array) {
  const root = await navigator.storage.getDirectory()
  const folders = path.split('/')
  const name = folders.pop()!
  let folder = root
  for (const part of folders) folder = await folder.getDirectoryHandle(part, { create: true })

  const drafts = await root.getDirectoryHandle('temporary', { create: true })
  const draft = (await drafts.getFileHandle(crypto.randomUUID(), { create: true })) as PrivateFile
  const file = await draft.createSyncAccessHandle()
  try {
    if (file.write(content) < content.length) throw new Error(`There is no room for ${path}`)
    file.flush()
  } finally {
    file.close()
  }
  await whileReplacing(() => draft.move(folder, name))
}

let last = Promise.resolve()

/** One after another, so that the last content wins. */
self.onmessage = ({ data: { id, path, content } }: MessageEvent<WriteOrder>) => {
  const report = (outcome: WriteReport) => self.postMessage(outcome)
  last = last
    .then(() => write(path, content))
    .then(
      () => report({ id }),
      (error) => report({ id, failure: `${error}` }),
    )
}
