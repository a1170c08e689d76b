/** Whoever calls while a run is under way gets the result of that run. */
export function singleFlight<Arguments extends readonly unknown[], T>(run: (...given: Arguments) => Promise<T>) {
  let running: Promise<T> | undefined
  return (...given: Arguments): Promise<T> => {
    running ??= run(...given).finally(() => {
      running = undefined
    })
    return running
  }
}

/** Runs what it is given one after another, whatever became of the one before. */
export function oneAtATime() {
  let last: Promise<unknown> = Promise.resolve()
  return <T>(run: () => Promise<T>): Promise<T> => {
    const result = last.then(run)
    last = result.catch(() => {})
    return result
  }
}
