import { CircleCheck } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { SubmitEvent } from 'react'
import { keepReturnPath } from '#core/return-path.ts'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { TextField } from '#ui/kit/fields/text-field.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { Phrase } from '#ui/kit/phrase.tsx'
import { useNavigation, usePlace } from '#ui/navigation.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { authRepositoryProvider } from '../auth-repository.ts'
import { EmailField } from '../email/email-field.tsx'
import { ResetPasswordForm } from './password-recovery.ts'
import { PasswordRecoveryFrame } from './password-recovery-frame.tsx'

const ResetPasswordPage = observer(function ResetPasswordPage({ email }: { email?: string }) {
  const texts = useTexts()
  const say = useSay()
  const navigation = useNavigation()
  const { query } = usePlace()
  const form = useController((get) => new ResetPasswordForm(get(authRepositoryProvider), email))
  const { error } = form
  const reset = (event: SubmitEvent) => {
    event.preventDefault()
    void form.reset()
  }
  const field = (name: 'email' | 'code' | 'newPassword' | 'confirmation') => ({
    'data-key': `reset_password.${name}`,
    value: form[name],
    onValueChange: (value: string) => form.fill(name, value),
    readOnly: form.resetting.isRunning,
  })

  if (form.isDone) {
    return (
      <PasswordRecoveryFrame title={texts.resetPassword}>
        <div role="status" className="flex flex-col items-center gap-3 text-center">
          <CircleCheck aria-hidden className="size-12 text-green" />
          <h2 className="font-display text-xl font-semibold">{texts.passwordUpdated}</h2>
          <p className="text-balance text-muted">
            <Phrase>{texts.returnToSignInAndUse}</Phrase>
          </p>
          <Button
            wide
            className="mt-2"
            data-key="reset_password.sign_in"
            onClick={() => navigation.go(keepReturnPath('/login', query), form.email.trim())}
          >
            {texts.backToSignIn}
          </Button>
        </div>
      </PasswordRecoveryFrame>
    )
  }
  return (
    <PasswordRecoveryFrame title={texts.resetPassword} hint={texts.enterYourEmailSixDigitVerification}>
      <form noValidate onSubmit={reset} className="flex flex-col gap-4">
        <EmailField {...field('email')} />
        <TextField
          label={texts.verificationCode}
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={12}
          enterKeyHint="next"
          {...field('code')}
        />
        <TextField
          label={texts.newPassword}
          type="password"
          autoComplete="new-password"
          enterKeyHint="next"
          {...field('newPassword')}
        />
        <TextField
          label={texts.confirmNewPassword}
          type="password"
          autoComplete="new-password"
          enterKeyHint="done"
          {...field('confirmation')}
        />
        {error && <FormError data-key="reset_password.error">{say(error)}</FormError>}
        <Button wide type="submit" data-key="reset_password.submit" busy={form.resetting.isRunning}>
          {texts.confirmResetPassword}
        </Button>
      </form>
    </PasswordRecoveryFrame>
  )
})

export default ResetPasswordPage
