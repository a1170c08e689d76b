import { runInAction } from 'mobx'
import { useEffect } from 'react'
import { Container } from '#core/container.ts'
import { emailVerificationPromptProvider } from '#features/account/email/email-verification.ts'
import { EmailVerificationDialog } from '#features/account/email/email-verification-dialog.tsx'
import RegistrationPage from '#features/account/registration/registration-page.tsx'
import { sessionControllerProvider } from '#features/account/session.ts'
import { signInSourcesProvider } from '#features/account/sign-in/provider-sources.ts'
import SignInPage from '#features/account/sign-in/sign-in-page.tsx'
import { parseViewer } from '#features/account/viewer.ts'
import { PlaceScope } from '#ui/navigation.ts'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const container = new Container()

/** Stands in for the phone's own sign-in, which a browser lacks. */
const source = { isAvailable: async () => true, signIn: async () => undefined }
container.set(signInSourcesProvider, { GOOGLE: source, APPLE: source })

/** "/dev.html?account" is the registration as a phone shows it; "&page=sign-in" and "&page=verify" show the others. */
export default function AccountStage() {
  const page = query.get('page')
  return (
    <Stage container={container}>
      <PlaceScope value={{ path: '/register', query }}>
        {page === 'sign-in' ? <SignInPage /> : <RegistrationPage />}
        <EmailVerificationDialog />
        {page === 'verify' && <Verification />}
      </PlaceScope>
    </Stage>
  )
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
