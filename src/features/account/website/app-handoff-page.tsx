import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { explain, type Refusals } from '#core/net/explain.ts'
import { Task } from '#core/task.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { LoadingPage, PageBackground } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import type { AppHandoff } from '../auth-repository.ts'
import { sessionControllerProvider } from '../session.ts'
import { websiteTexts } from './texts.ts'
import { websiteProvider } from './website.ts'

/** The code ran out while the question stood. */
const refusals: Refusals = { HANDOFF_INVALID: 'thisDevicesSignInIsNo' }

/**
 * Takes over a player who comes from the app, and leads on to the page that they wanted. Asks first: anybody can send a
 * link with a code of their own, and whoever follows it would play, write and pay in a stranger's account.
 */
const AppHandoffPage = observer(function AppHandoffPage(handoff: AppHandoff) {
  const { token, path } = handoff
  const texts = useTexts()
  const own = useOwnTexts(websiteTexts)
  const navigation = useNavigation()
  const website = useService(websiteProvider)
  const session = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const entering = useController(() => new Task())
  const { data: newcomer, state } = useAnswer(['app-handoff', token], () => website.newcomer(handoff))

  // Who is signed in here stays who they are.
  const isSettled = session.viewer !== undefined || state === 'failed' || newcomer === null
  useEffect(() => {
    if (isSettled) navigation.go(path)
  }, [isSettled, navigation, path])
  if (isSettled || !newcomer) return <LoadingPage />

  const signIn = async () => {
    await entering.run(() => session.signInFromApp(handoff))
    if (entering.error === undefined) return
    snackBars.show(explain(entering.error, refusals))
    navigation.go(path)
  }
  return (
    <PageBackground
      data-key="app_handoff.page"
      className="grid h-full place-items-center overflow-y-auto px-4 pt-3 pb-6"
    >
      <AppCard className="flex w-full max-w-105 flex-col items-center gap-3 p-5 text-center">
        <AppIcon size={48} />
        <h1 className="font-display text-xl font-semibold text-balance">
          <Phrase>{own.signInHereToo}</Phrase>
        </h1>
        <div className="max-w-full">
          <p className="truncate text-lg font-semibold">{newcomer.name}</p>
          {newcomer.email !== newcomer.name && <p className="truncate text-sm text-muted">{newcomer.email}</p>}
        </div>
        <p className="text-sm text-balance text-muted">
          <Phrase>{own.onlyFromYourApp}</Phrase>
        </p>
        <Button wide data-key="app_handoff.sign_in" busy={entering.isRunning} onClick={signIn}>
          {texts.signIn}
        </Button>
        <Button
          wide
          kind="secondary"
          data-key="app_handoff.go_on"
          disabled={entering.isRunning}
          onClick={() => navigation.go(path)}
        >
          {own.goOnSignedOut}
        </Button>
      </AppCard>
    </PageBackground>
  )
})

export default AppHandoffPage
