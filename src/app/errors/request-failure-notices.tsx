import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { apiClientProvider } from '#core/net/api-client.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { Button } from '#ui/kit/button.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { routerProvider } from '../routes/router.ts'
import { RequestFailureNotifier } from './request-failure-notifier.ts'

/** Tells of failed requests, wherever the player is; stands once, beside the pages. */
export const RequestFailureNotices = observer(function RequestFailureNotices() {
  const texts = useTexts()
  const { apiFailures } = useService(apiClientProvider)
  const lifecycle = useService(lifecycleProvider)
  const snackBars = useService(snackBarsProvider)
  const router = useService(routerProvider)
  const [notifier] = useState(
    () => new RequestFailureNotifier(apiFailures, lifecycle, () => router.topScreen !== undefined),
  )
  useEffect(() => notifier.start((what) => snackBars.show(what, undefined, undefined, 3)), [notifier, snackBars])
  const dialogs = [
    { kind: 'network', title: texts.networkError, message: texts.cantConnectCheckYourConnectionAnd },
    { kind: 'server', title: texts.serverError, message: texts.serverIsTemporarilyUnavailablePleaseTry },
  ]
  return dialogs.map(({ kind, title, message }) => (
    <Dialog
      key={kind}
      data-key={`request_failure.${kind}`}
      open={notifier.dialog === kind}
      onClose={notifier.closeDialog}
      title={title}
      actions={<Button onClick={notifier.closeDialog}>{texts.ok}</Button>}
    >
      {message}
    </Dialog>
  ))
})
