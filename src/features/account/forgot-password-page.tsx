import { observer } from 'mobx-react-lite'
import { type SubmitEvent, useState } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { authRepositoryProvider } from './auth-repository.ts'
import { EmailField } from './email-field.tsx'
import { ForgotPasswordForm } from './password-recovery.ts'
import { PasswordRecoveryFrame } from './password-recovery-frame.tsx'

const ForgotPasswordPage = observer(function ForgotPasswordPage({ initialEmail }: { initialEmail?: string }) {
  const texts = useTexts()
  const navigation = useNavigation()
  const accounts = useService(authRepositoryProvider)
  const [form] = useState(() => new ForgotPasswordForm(accounts, initialEmail))
  const send = async (event: SubmitEvent) => {
    event.preventDefault()
    if (await form.send()) navigation.go('/reset-password', form.email.trim())
  }
  return (
    <PasswordRecoveryFrame title={texts.forgotPassword} hint={texts.enterYourEmailIfAnAccount}>
      <form noValidate onSubmit={send} className="flex flex-col gap-4">
        <EmailField
          value={form.email}
          onValueChange={form.setEmail}
          readOnly={form.isBusy}
          enterKeyHint="send"
          error={form.hasFailed && <span data-key="forgot_password.error">{texts.couldNotSendTheCodePlease}</span>}
        />
        <Button wide type="submit" data-key="forgot_password.submit" busy={form.isBusy}>
          {texts.sendResetCode}
        </Button>
      </form>
    </PasswordRecoveryFrame>
  )
})

export default ForgotPasswordPage
