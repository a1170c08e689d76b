import { observer } from 'mobx-react-lite'
import type { SubmitEvent } from 'react'
import { explain } from '#core/net/explain.ts'
import { keepReturnPath } from '#core/return-path.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { authRepositoryProvider } from '../auth-repository.ts'
import { EmailField } from '../email/email-field.tsx'
import { ForgotPasswordForm } from './password-recovery.ts'
import { PasswordRecoveryFrame } from './password-recovery-frame.tsx'

const ForgotPasswordPage = observer(function ForgotPasswordPage({ initialEmail }: { initialEmail?: string }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { query } = usePlace()
  const form = useController((get) => new ForgotPasswordForm(get(authRepositoryProvider), initialEmail))
  const { isRunning, error } = form.sending
  const send = async (event: SubmitEvent) => {
    event.preventDefault()
    if (await form.send()) navigation.go(keepReturnPath('/reset-password', query), form.email.trim())
  }
  return (
    <PasswordRecoveryFrame title={texts.forgotPassword} hint={texts.enterYourEmailIfAnAccount}>
      <form noValidate onSubmit={send} className="flex flex-col gap-4">
        <EmailField
          value={form.email}
          onValueChange={form.setEmail}
          readOnly={isRunning}
          enterKeyHint="send"
          error={
            error !== undefined && (
              <span data-key="forgot_password.error">{say(explain(error, {}, 'couldNotSendTheCodePlease'))}</span>
            )
          }
        />
        <Button wide type="submit" data-key="forgot_password.submit" busy={isRunning}>
          {texts.sendResetCode}
        </Button>
      </form>
    </PasswordRecoveryFrame>
  )
})

export default ForgotPasswordPage
