import { provider } from '../container.ts'
import { oneAtATime, singleFlight } from '../single-flight.ts'
import { openDatabase } from './database.ts'
import type { WriteOrder, WriteReport } from './file-writer.worker.ts'
import {
  draftsFolder,
  locate,
  openFolder,
  type PrivateFile,
  whileAlone,
  whileReading,
  whileReplacing,
} from './private-files.ts'

/**
 * The app's own files. A path begins with its folder: "support/…" stays until the app is removed,
 * "documents/…" too, "cache/…" and "temporary/…" may vanish between two starts.
 */
export interface Files {
  /** The file for whoever reads it in pieces or shows it: a player, a picture. */
  open(path: string): Promise<Blob | undefined>
  readBytes(path: string): Promise<Uint8Array<ArrayBuffer> | undefined>
  readText(path: string): Promise<string | undefined>
  /** Replaces the file as a whole: a reader sees the old one or the new one, never a part. */
  write(path: string, content: string | Uint8Array<ArrayBuffer>): Promise<void>
  size(path: string): Promise<number | undefined>
  remove(path: string): Promise<void>
  rename(from: string, to: string): Promise<void>
  /** Names in a folder; a folder that is not there has none. */
  list(folder: string): Promise<readonly string[]>
  /**
   * Does work of the same name one after another, in all windows of the app: what changes a file by what it holds would
   * else lose what another window has just written.
   */
  inTurn<T>(name: string, work: () => Promise<T>): Promise<T>
}

/** Where the files lie: a map from path to content, in whatever form the device has one. */
interface Disk {
  open(path: string): Promise<Blob | undefined>
  read(path: string): Promise<ArrayBuffer | undefined>
  write(path: string, content: Uint8Array<ArrayBuffer>): Promise<void>
  remove(path: string): Promise<void>
  rename(from: string, to: string): Promise<void>
  list(folder: string): Promise<readonly string[]>
  inTurn<T>(name: string, work: () => Promise<T>): Promise<T>
}

class DiskFiles implements Files {
  private disk: Promise<Disk> | undefined

  constructor(private readonly find: () => Promise<Disk>) {}

  private ready(): Promise<Disk> {
    this.disk ??= this.find()
    return this.disk
  }

  async open(path: string) {
    return (await this.ready()).open(path)
  }

  async readBytes(path: string) {
    const content = await (await this.ready()).read(path)
    return content && new Uint8Array(content)
  }

  async readText(path: string) {
    const bytes = await this.readBytes(path)
    return bytes && new TextDecoder().decode(bytes)
  }

  async write(path: string, content: string | Uint8Array<ArrayBuffer>) {
    const bytes = typeof content === 'string' ? new TextEncoder().encode(content) : content
    await (await this.ready()).write(path, bytes)
  }

  async size(path: string) {
    return (await this.open(path))?.size
  }

  async remove(path: string) {
    await (await this.ready()).remove(path)
  }

  async rename(from: string, to: string) {
    await (await this.ready()).rename(from, to)
  }

  async list(folder: string) {
    return (await this.ready()).list(folder)
  }

  async inTurn<T>(name: string, work: () => Promise<T>) {
    return (await this.ready()).inTurn(name, work)
  }
}

/** What lies in a folder, of these paths below it. */
function namesIn(folder: string, paths: readonly string[]): string[] {
  return [...new Set(paths.map((path) => path.slice(folder.length + 1).split('/')[0]!))]
}

function memoryDisk(initial: Readonly<Record<string, string>>): Disk {
  const files = new Map(Object.entries(initial).map(([path, text]) => [path, new Blob([text])]))
  const below = (folder: string) => `${folder}/`
  const turns = new Map<string, ReturnType<typeof oneAtATime>>()
  return {
    open: async (path) => files.get(path),
    read: async (path) => files.get(path)?.arrayBuffer(),
    write: async (path, content) => void files.set(path, new Blob([content])),
    async remove(path) {
      for (const name of [...files.keys()]) if (name === path || name.startsWith(below(path))) files.delete(name)
    },
    async rename(from, to) {
      const file = files.get(from)
      if (!file) throw new DOMException(`There is no file ${from}`, 'NotFoundError')
      files.delete(from)
      files.set(to, file)
    },
    async list(folder) {
      return namesIn(
        folder,
        [...files.keys()].filter((path) => path.startsWith(below(folder))),
      )
    },
    inTurn(name, work) {
      const inTurn = turns.get(name) ?? oneAtATime()
      turns.set(name, inTurn)
      return inTurn(work)
    },
  }
}

/** Keeps files until the page closes: for tests, and where the browser has no place for them. */
export function memoryFiles(initial: Readonly<Record<string, string>> = {}): Files {
  return new DiskFiles(async () => memoryDisk(initial))
}

/** What is not there is undefined; every other failure is one. */
function orMissing(error: unknown): undefined {
  const isMissing = error instanceof DOMException && ['NotFoundError', 'TypeMismatchError'].includes(error.name)
  if (!isMissing) throw error
}

const trial = 'support/trial'

/**
 * Whether what is written into the private files stays there. Some browsers show their folder and then take nothing: one
 * byte tells, written once for all starts.
 */
export const keepsPrivateFiles = singleFlight(async (): Promise<boolean> => {
  const hasFolder = await openFolder([]).then(
    () => true,
    () => false,
  )
  if (!hasFolder) return false
  try {
    const { folder, name } = await locate(trial, { create: true })
    if (await folder.getFileHandle(name).then(Boolean, orMissing)) return true
    await fileWriter()(trial, new Uint8Array(1))
    // Asked for once, when there is something to keep: Safari forgets a site that nobody opens for a week.
    void navigator.storage.persist?.().catch(() => {})
    return true
  } catch (error) {
    // No room, or no way to the writer's own code: that passes.
    return !/TypeError|NotSupportedError|SecurityError|NotAllowedError/.test(`${error}`)
  }
})

/** The origin's private files. */
async function privateDisk(): Promise<Disk> {
  if (!(await keepsPrivateFiles())) throw new Error('There are no private files')
  const find = async (path: string) => {
    const { folder, name } = await locate(path)
    return (await folder.getFileHandle(name)) as PrivateFile
  }
  const open = async (path: string) => find(path).then((file) => file.getFile(), orMissing)
  return {
    write: fileWriter(),
    open,
    read: (path) => whileReading(async () => (await open(path))?.arrayBuffer()),
    async remove(path) {
      const place = await locate(path).catch(orMissing)
      await whileReplacing(async () => place?.folder.removeEntry(place.name, { recursive: true }).catch(orMissing))
    },
    async rename(from, to) {
      const file = await find(from)
      const { folder, name } = await locate(to, { create: true })
      await whileReplacing(() => file.move(folder, name))
    },
    async list(path) {
      const folder = await openFolder(path.split('/')).catch(orMissing)
      const names: string[] = []
      for await (const name of folder?.keys() ?? []) names.push(name)
      return names
    },
    inTurn: whileAlone,
  }
}

/** Not every browser lets a page write its private files, but each lets a worker do it. The page puts them in place. */
function fileWriter(): Disk['write'] {
  const writeDraft = draftWriter()
  return async (path, content) => {
    const draft = await writeDraft(content)
    await whileReplacing(async () => {
      const drafts = await openFolder(draftsFolder)
      try {
        const { folder, name } = await locate(path, { create: true })
        await ((await drafts.getFileHandle(draft)) as PrivateFile).move(folder, name)
      } catch (error) {
        await drafts.removeEntry(draft).catch(() => {})
        throw error
      }
    })
  }
}

/** A worker that cannot be loaded, as when the network has gone, fails its files and is started anew for the next. */
function draftWriter(): (content: Uint8Array<ArrayBuffer>) => Promise<string> {
  const waiting = new Map<number, (outcome: Omit<WriteReport, 'id'>) => void>()
  let orders = 0
  const start = () => {
    const started = new Worker(new URL('./file-writer.worker.ts', import.meta.url), { type: 'module' })
    started.onmessage = ({ data: { id, ...outcome } }: MessageEvent<WriteReport>) => {
      waiting.get(id)?.(outcome)
      waiting.delete(id)
    }
    started.onerror = ({ message }) => {
      worker = undefined
      const failure = message || 'The file writer cannot be loaded'
      for (const end of waiting.values()) end({ failure })
      waiting.clear()
    }
    return started
  }
  let worker: Worker | undefined = start()
  return (content) =>
    new Promise((resolve, reject) => {
      const id = ++orders
      waiting.set(id, ({ draft, failure }) => (draft ? resolve(draft) : reject(new Error(failure))))
      worker ??= start()
      worker.postMessage({ id, content } satisfies WriteOrder)
    })
}

/** A private window of Firefox has no private files, but a database until it is closed. */
async function databaseDisk(): Promise<Disk> {
  const open = () => openDatabase('files', ['files'])
  let database = await open()
  const ask = async <T>(mode: IDBTransactionMode, request: (files: IDBObjectStore) => IDBRequest<T>): Promise<T> => {
    try {
      return await database('files', mode, request)
    } catch {
      // The browser may have dropped the connection.
      database = await open()
      return database('files', mode, request)
    }
  }
  const read = (path: string): Promise<ArrayBuffer | undefined> => ask('readonly', (files) => files.get(path))
  const write = (path: string, content: ArrayBuffer) => ask('readwrite', (files) => files.put(content, path))
  const remove = (path: string | IDBKeyRange) => ask('readwrite', (files) => files.delete(path))
  // "0" comes next after "/".
  const below = (folder: string) => IDBKeyRange.bound(`${folder}/`, `${folder}0`, false, true)
  return {
    read,
    open: async (path) => {
      const content = await read(path)
      return content && new Blob([content])
    },
    write: async (path, content) => void (await write(path, content.slice().buffer)),
    async remove(path) {
      await remove(path)
      await remove(below(path))
    },
    async rename(from, to) {
      const content = await read(from)
      if (!content) throw new DOMException(`There is no file ${from}`, 'NotFoundError')
      await write(to, content)
      await remove(from)
    },
    list: async (folder) =>
      namesIn(folder, (await ask('readonly', (files) => files.getAllKeys(below(folder)))) as string[]),
    inTurn: whileAlone,
  }
}

export const filesProvider = provider<Files>(
  () =>
    new DiskFiles(() =>
      privateDisk()
        .catch(databaseDisk)
        .catch(() => memoryDisk({})),
    ),
)
