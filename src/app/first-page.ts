import { pause } from '#core/alarm.ts'
import { provider } from '#core/container.ts'

/** One that cannot be drawn keeps nothing else away for longer, in milliseconds. */
const longest = 10_000

/** Until the first page stands, it has the connection for itself: everything else waits for `stands`. */
export const firstPageProvider = provider(() => {
  let isDrawn = () => {}
  const drawn = new Promise<void>((done) => {
    isDrawn = done
  })
  return { isDrawn, stands: Promise.race([drawn, pause(longest)]) }
})
