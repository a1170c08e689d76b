import { provider } from '../container.ts'
import { connectivityProvider } from './connectivity.ts'
import { lifecycleProvider } from './lifecycle.ts'

/** Tells when a request that got no answer is worth another try: the network is back, or the player is. */
export interface Reconnection {
  listen(listener: () => void): () => void
}

export const reconnectionProvider = provider(
  (get): Reconnection => ({
    listen(listener) {
      const stops = [
        get(connectivityProvider).listen((kind) => kind !== 'none' && listener()),
        get(lifecycleProvider).listen((state) => state === 'resumed' && listener()),
      ]
      return () => {
        for (const stop of stops) stop()
      }
    },
  }),
)
