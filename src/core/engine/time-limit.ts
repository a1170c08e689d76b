export class TimeLimitError extends Error {
  override name = 'TimeLimitError'
}

/** Waits for `work`, but no longer than this; then it rejects with `error`, and `onLimit` ends what is still going on. */
export function within<T>(milliseconds: number, work: Promise<T>, error: Error, onLimit?: () => void): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      reject(error)
      onLimit?.()
    }, milliseconds)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
}
