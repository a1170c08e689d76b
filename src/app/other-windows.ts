import { reaction } from 'mobx'
import type { SessionController } from '#features/account/session.ts'

/**
 * All windows of the app share one session. When somebody else has come or gone in another one, this one begins anew,
 * so that nobody acts on an account that they don't see.
 */
export function followOtherWindows(session: SessionController, beginAnew = () => location.reload()): () => void {
  const channel = new BroadcastChannel('kaloran.session')
  const playerId = () => session.viewer?.id ?? ''
  channel.onmessage = ({ data }) => {
    if (session.isReady && data !== playerId()) beginAnew()
  }
  const stop = reaction(playerId, (id) => channel.postMessage(id))
  return () => {
    stop()
    channel.close()
  }
}
