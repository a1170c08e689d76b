import './squared-backdrop.css'
import { MonitorSmartphone, Sprout, Users } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { type ReactNode, type SubmitEvent, useEffect } from 'react'
import { keepReturnPath, safeReturnPath } from '#core/return-path.ts'
import { useController } from '#ui/controller.ts'
import { AppIcon } from '#ui/kit/app-icon.tsx'
import { Button } from '#ui/kit/button.tsx'
import { AppCard } from '#ui/kit/card.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { PageBackground } from '#ui/kit/page.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useSay, useTexts } from '#ui/texts.ts'
import { EmailField } from '../email/email-field.tsx'
import { sessionControllerProvider } from '../session.ts'
import { BoardPainting } from './board-painting.tsx'
import { ProviderSignInPanel } from './provider-sign-in-panel.tsx'
import { SignInForm } from './sign-in-form.ts'
import { signInTexts } from './texts.ts'

export interface SignInPageProps {
  /** The server has ended the session that stood here. */
  readonly sessionRevoked?: boolean
  /** The page that somebody wanted to see is not for guests. */
  readonly requiresAccount?: boolean
  readonly initialEmail?: string
}

const SignInPage = observer(function SignInPage({
  sessionRevoked = false,
  requiresAccount,
  initialEmail,
}: SignInPageProps) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const own = useOwnTexts(signInTexts)
  const { query } = usePlace()
  const returnPath = safeReturnPath(query)
  const isInvited = returnPath?.startsWith('/play/invite?')
  const session = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const form = useController(() => new SignInForm(session, initialEmail))
  useEffect(() => {
    if (sessionRevoked) session.acknowledgeRevocation()
  }, [session, sessionRevoked])

  const { running, isRunning: isBusy } = form.entering
  const email = form.email.trim()
  const signIn = async (event: SubmitEvent<HTMLFormElement>) => {
    event.preventDefault()
    // "Next" on the keyboard of the address sends the form as well.
    const empty = [...event.currentTarget.querySelectorAll('input')].find(({ value }) => !value)
    if (empty) empty.focus()
    else if (await form.signInWithEmail()) session.forgetEvictedSession()
  }
  // Who is signed in is led on by the router; guests may stay here, so they are taken home, and on from there.
  const continueAsGuest = async () => {
    if (!(await form.continueAsGuest())) return
    navigation.go('/home')
    const goOn = () => returnPath && navigation.push(returnPath)
    if (requiresAccount) snackBars.show(signInTexts.notForGuests, goOn, 'signIn')
    else goOn()
  }
  const register = () => navigation.push(keepReturnPath('/register', query), email)

  return (
    <PageBackground className="relative h-full">
      <div className="squared-backdrop absolute inset-0" />
      <div className="relative h-full overflow-y-auto overscroll-contain">
        <div className="flex min-h-full flex-col items-center">
          <div className="relative min-h-18 w-full flex-1 [@media(max-height:44rem)]:min-h-0">
            <BoardPainting />
          </div>
          <div className="relative flex w-full max-w-113 flex-none flex-col gap-4 px-4 [@media(max-height:44rem)]:gap-2 pb-[calc(env(safe-area-inset-bottom)+1rem)]">
            <header className="flex flex-col items-center text-center">
              <AppIcon size={48} />
              <h1 className="font-display text-3xl font-semibold [@media(max-height:44rem)]:text-2xl">Kaloran</h1>
              <p className="text-balance text-muted">
                <Phrase>{texts.signInToContinueYourGo}</Phrase>
              </p>
            </header>
            {isInvited ? (
              <Notice data-key="login.invited_notice" icon={<Users />} title={own.invitedToGame}>
                {own.signInAndSitDown}
              </Notice>
            ) : (
              session.isGuestActive &&
              returnPath && (
                <Notice
                  data-key="login.required_notice"
                  icon={<Sprout />}
                  title={requiresAccount ? own.notForGuests : texts.signInToTrackYourProgress}
                >
                  {texts.signingInKeepsYourRankGame}
                </Notice>
              )
            )}
            <AppCard className="px-5 pt-4 pb-2 [@media(max-height:44rem)]:pt-2.5 [@media(max-height:44rem)]:pb-0">
              <form onSubmit={signIn} className="flex flex-col gap-4 [@media(max-height:44rem)]:gap-2">
                <div>
                  <h2 className="text-lg font-semibold">{texts.signIn}</h2>
                  <p className="text-sm text-muted">{texts.useTheEmailYouSignedUp}</p>
                </div>
                {sessionRevoked && (
                  <Notice data-key="login.session_revoked" icon={<MonitorSmartphone />}>
                    {texts.thisDevicesSignInIsNo}
                  </Notice>
                )}
                <EmailField value={form.email} onValueChange={form.setEmail} />
                <TextField
                  label={texts.password}
                  value={form.password}
                  onValueChange={form.setPassword}
                  type="password"
                  autoComplete="current-password"
                  enterKeyHint="done"
                />
                {form.failure && <FormError>{say(form.failure)}</FormError>}
                <div className="flex flex-col gap-1">
                  <Button wide type="submit" data-key="login.submit" busy={running === 'email'} disabled={isBusy}>
                    {texts.signIn}
                  </Button>
                  <Button
                    kind="quiet"
                    size="small"
                    className="self-center"
                    disabled={isBusy}
                    onClick={() => navigation.push(keepReturnPath('/forgot-password', query), email)}
                  >
                    {texts.forgotPasswordAsk}
                  </Button>
                </div>
              </form>
            </AppCard>
            <ProviderSignInPanel
              contextPrefix="login"
              entering={form.entering}
              header={<hr className="border-line" />}
            />
            <div className="flex flex-wrap justify-center gap-x-2">
              <Button kind="quiet" className="flex-auto" data-key="login.register" disabled={isBusy} onClick={register}>
                {texts.newHereCreateAnAccount}
              </Button>
              {session.isGuestActive ? (
                <Button
                  kind="secondary"
                  className="flex-auto"
                  data-key="login.keep_browsing"
                  disabled={isBusy}
                  onClick={() => navigation.back('/home')}
                >
                  {texts.keepBrowsing}
                </Button>
              ) : (
                <Button
                  kind="secondary"
                  className="flex-auto"
                  data-key="login.continue_as_guest"
                  busy={running === 'guest'}
                  disabled={isBusy}
                  onClick={continueAsGuest}
                >
                  {texts.continueAsGuest}
                </Button>
              )}
            </div>
          </div>
        </div>
      </div>
    </PageBackground>
  )
})

export default SignInPage

interface NoticeProps {
  readonly icon: ReactNode
  readonly title?: string
  readonly children: ReactNode
  readonly 'data-key': string
}

function Notice({ icon, title, children, ...rest }: NoticeProps) {
  return (
    <div
      role="status"
      className="flex gap-3 rounded-lg bg-primary-soft p-3 text-sm text-on-primary-soft [@media(max-height:44rem)]:py-1.5 [@media(max-height:44rem)]:text-xs/4 [&>svg]:size-5 [&>svg]:flex-none"
      {...rest}
    >
      {icon}
      <div>
        {title && <h2 className="font-semibold">{title}</h2>}
        <p>{children}</p>
      </div>
    </div>
  )
}
