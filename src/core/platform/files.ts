/**
 * The app's own files. A path begins with its folder: "support/…" stays until the app is removed,
 * "documents/…" too, "cache/…" and "temporary/…" may vanish between two starts.
 */
export interface Files {
  readBytes(path: string): Promise<Uint8Array<ArrayBuffer> | undefined>
  readText(path: string): Promise<string | undefined>
  /** Replaces the file as a whole: a reader sees the old one or the new one, never a part. */
  write(path: string, content: string | Uint8Array<ArrayBuffer>): Promise<void>
  size(path: string): Promise<number | undefined>
  remove(path: string): Promise<void>
  rename(from: string, to: string): Promise<void>
  /** Names in a folder; a folder that is not there has none. */
  list(folder: string): Promise<readonly string[]>
}
