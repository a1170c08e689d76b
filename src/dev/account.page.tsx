import { runInAction } from 'mobx'
import { useEffect } from 'react'
import { Container } from '#core/container.ts'
import { emailVerificationPromptProvider } from '#features/account/email/email-verification.ts'
import { EmailVerificationDialog } from '#features/account/email/email-verification-dialog.tsx'
import RegistrationPage from '#features/account/registration/registration-page.tsx'
import { sessionControllerProvider } from '#features/account/session.ts'
import { signInSourcesProvider } from '#features/account/sign-in/provider-sources.ts'
import SignInPage from '#features/account/sign-in/sign-in-page.tsx'
import { parseUserSession } from '#features/account/user-session.ts'
import { parseViewer } from '#features/account/viewer.ts'
import { PlaceScope } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const container = new Container()
if (query.get('page') === 'evicted') {
  container.get(sessionControllerProvider).evictedSession = parseUserSession({
    ...{ id: 'tablet', clientType: 'android', deviceLabel: 'Pixel Tablet' },
    ...{ createdAt: '2027-01-01', lastSeenAt: '2027-01-02', expiresAt: '2027-02-01' },
  })
}

/** Stands in for the phone's own sign-in, which a browser lacks. */
const source = { isAvailable: async () => true, signIn: async () => undefined }
container.set(signInSourcesProvider, { GOOGLE: source, APPLE: source })

/**
 * "/dev.html?account" is the registration as a phone shows it; "&page=sign-in", "&page=verify" and "&page=evicted", which
 * names the device that made room for this one, show the others.
 */
export default function AccountStage() {
  const page = query.get('page')
  return (
    <Stage container={container}>
      <PlaceScope value={{ path: '/register', query }}>
        {page === 'sign-in' ? <SignInPage /> : page === 'evicted' ? <Evicted /> : <RegistrationPage />}
        <EmailVerificationDialog />
        {page === 'verify' && <Verification />}
      </PlaceScope>
    </Stage>
  )
}

function Evicted() {
  const { evictedSession } = useService(sessionControllerProvider)
  return <p className="p-4">Signed out for this device: {evictedSession?.deviceLabel}</p>
}

function Verification() {
  useEffect(() => {
    const session = container.get(sessionControllerProvider)
    runInAction(() => {
      session.viewer = parseViewer({ id: 'mei', email: 'mei@example.org', emailVerified: false })
    })
    void container.get(emailVerificationPromptProvider).promptEmailVerification()
  }, [])
  return null
}
