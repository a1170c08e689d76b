/**
 * A file that the browser keeps for this origin alone, with what TypeScript does not know of it yet.
 * Only a worker gets an access handle; WebKit insists on both arguments of `move`.
 */
export interface PrivateFile extends FileSystemFileHandle {
  createSyncAccessHandle(): Promise<{
    getSize(): number
    read(target: Uint8Array, options: { readonly at: number }): number
    write(content: Uint8Array, options?: { readonly at: number }): number
    truncate(size: number): void
    flush(): void
    close(): void
  }>
  move(folder: FileSystemDirectoryHandle, name: string): Promise<void>
}

export async function openFolder(
  names: readonly string[],
  options?: FileSystemGetDirectoryOptions,
): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory()
  for (const name of names) folder = await folder.getDirectoryHandle(name, options)
  return folder
}

/** The folder that a path leads to, and the name in it. */
export async function locate(path: string, options?: FileSystemGetDirectoryOptions) {
  const names = path.split('/')
  const name = names.pop()!
  return { folder: await openFolder(names, options), name }
}

/** Files are written here and then put in place as a whole. */
export const draftsFolder = ['temporary']

/**
 * A file in hand fails when it is replaced, or in WebKit shows a piece of the new one.
 * So files are put in place only while nobody reads, in this window or another. Only a page asks for these locks:
 * WebKit keeps a page that was left, and a worker of it would hold its lock for good.
 */
const lock = 'files'

export function whileReading<T>(action: () => Promise<T>): Promise<T> {
  return navigator.locks.request(lock, { mode: 'shared' }, action) as Promise<T>
}

export function whileReplacing<T>(action: () => Promise<T>): Promise<T> {
  return navigator.locks.request(lock, action) as Promise<T>
}

/** While no other window does anything of this name. */
export function whileAlone<T>(name: string, action: () => Promise<T>): Promise<T> {
  return navigator.locks.request(`files:${name}`, action) as Promise<T>
}
