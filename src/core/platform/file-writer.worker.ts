import { draftsFolder, openFolder, type PrivateFile } from './private-files.ts'

export interface WriteOrder {
  readonly id: number
  readonly content: Uint8Array<ArrayBuffer>
}

export interface WriteReport {
  readonly id: number
  /** The name of the whole file among the drafts. */
  readonly draft?: string
  readonly failure?: string
}

async function write(content: Uint8Array): Promise<string> {
  const drafts = await openFolder(draftsFolder, { create: true })
  const draft = (await drafts.getFileHandle(crypto.randomUUID(), { create: true })) as PrivateFile
  try {
    await fill(draft, content)
    return draft.name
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
self.onmessage = ({ data: { id, content } }: MessageEvent<WriteOrder>) => {
  const report = (outcome: WriteReport) => self.postMessage(outcome)
  last = last
    .then(() => write(content))
    .then(
      (draft) => report({ id, draft }),
      (error) => report({ id, failure: `${error}` }),
    )
}
