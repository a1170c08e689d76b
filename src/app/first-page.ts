import { when } from 'mobx'
import { pause } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { routerProvider } from './routes/router.ts'

/** The page draws itself and asks for what it shows, in milliseconds. */
const headStart = 300

/** Done once the first page stands: until then it has the connection for itself. */
export const firstPageProvider = provider(async (get) => {
  await when(() => get(sessionControllerProvider).isReady)
  // Its code is on the way already; this waits for the same files.
  await get(routerProvider)
    .topScreen?.load?.()
    .catch(() => {})
  await pause(headStart)
})
