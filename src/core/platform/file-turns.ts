/**
 * A file in hand fails when it is replaced, or in WebKit shows a piece of the new one.
 * So files are put in place only while nobody reads, in this window or another.
 */
const lock = 'files'

export function whileReading<T>(action: () => Promise<T>): Promise<T> {
  return navigator.locks.request(lock, { mode: 'shared' }, action) as Promise<T>
}

export function whileReplacing<T>(action: () => Promise<T>): Promise<T> {
  return navigator.locks.request(lock, action) as Promise<T>
}
