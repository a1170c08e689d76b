import { AppErrorBoundary } from '#app/errors/error-boundary.tsx'
import { RequestFailureNotices } from '#app/errors/request-failure-notices.tsx'
import { Container } from '#core/container.ts'
import { apiClientProvider } from '#core/net/api-client.ts'
import { Stage } from './stage.tsx'

const container = new Container()

/** A view that cannot be drawn; "/dev.html?errors&network" lets a request fail too. */
export default function ErrorsStage() {
  return (
    <Stage container={container}>
      <AppErrorBoundary>
        <Broken />
      </AppErrorBoundary>
      <RequestFailureNotices />
    </Stage>
  )
}

function Broken(): never {
  throw new Error('This view is broken on purpose')
}

const kind = new URLSearchParams(location.search).has('network') ? 'network' : undefined
if (kind) setTimeout(() => container.get(apiClientProvider).apiFailures.emit({ kind, operation: 'hello' }), 500)
