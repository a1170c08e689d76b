import { pause } from '#core/alarm.ts'
import { fetchCode } from '#core/fetch-code.ts'

const retryPause = 10_000

/** Loads code that belongs to the running app, however often the network has to be asked. */
export async function loadPatiently<T>(load: () => Promise<T>): Promise<T> {
  for (let isFirst = true; ; isFirst = false) {
    try {
      return await fetchCode(load)
    } catch (error) {
      if (isFirst) reportError(error)
      await pause(retryPause)
    }
  }
}
