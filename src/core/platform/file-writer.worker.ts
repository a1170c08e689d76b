import { locate, openFolder, type PrivateFile, whileReplacing } from './private-files.ts'

export interface WriteOrder {
  readonly id: number
  readonly path: string
  readonly content: Uint8Array<ArrayBuffer>
}

export interface WriteReport {
  readonly id: number
  readonly failure?: string
}

async function write(path: string, content: Uint8Array) {
  const { folder, name } = await locate(path, { create: true })
  const drafts = await openFolder(['temporary'], { create: true })
  const draft = (await drafts.getFileHandle(crypto.randomUUID(), { create: true })) as PrivateFile
  try {
    await fill(draft, content)
    await whileReplacing(() => draft.move(folder, name))
  } catch (error) {
    await drafts.removeEntry(draft.name).catch(() => {})
    throw error
  }
}

async function fill(draft: PrivateFile, content: Uint8Array) {
  const file = await draft.createSyncAccessHandle()
  try {
    if (file.write(content) < content.length) throw new Error('There is no room for the file')
    file.flush()
  } finally {
    file.close()
  }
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
