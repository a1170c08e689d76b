import { reaction } from 'mobx'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { SessionController } from '#features/account/session.ts'

/**
 * All windows of the app share one session. When somebody else has come or gone in another one, this one begins anew,
 * so that nobody acts on an account that they don't see. A browser that deletes what it kept tells nobody: there the
 * next look at the window finds it out.
 */
export function followOtherWindows(
  session: SessionController,
  lifecycle: Pick<Lifecycle, 'listen'>,
  beginAnew = () => location.reload(),
): () => void {
  const channel = new BroadcastChannel('kaloran.session')
  const playerId = () => session.viewer?.id ?? ''
  channel.onmessage = ({ data }) => {
    if (session.isReady && data !== playerId()) beginAnew()
  }
  const stops = [
    reaction(playerId, (id) => channel.postMessage(id)),
    lifecycle.listen(async (state) => {
      if (state === 'resumed' && !(await session.isStillKept())) beginAnew()
    }),
  ]
  return () => {
    for (const stop of stops) stop()
    channel.close()
  }
}
