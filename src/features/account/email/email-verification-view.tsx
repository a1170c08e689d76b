import { observer } from 'mobx-react-lite'
import type { SubmitEvent } from 'react'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { FormError } from '#ui/kit/message.tsx'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { authRepositoryProvider } from '../auth-repository.ts'
import { sessionControllerProvider } from '../session.ts'
import { emailCodeCooldownProvider } from './email-code-cooldown.ts'
import type { EmailVerificationReason } from './email-verification.ts'
import { EmailVerificationForm } from './email-verification-form.ts'
import { MailedCodeField } from './mailed-code-field.tsx'

export interface EmailVerificationViewProps {
  reason: EmailVerificationReason
  onClose: (isVerified: boolean) => void
}

const EmailVerificationView = observer(function EmailVerificationView({ reason, onClose }: EmailVerificationViewProps) {
  const texts = useTexts()
  const say = useSay()
  const session = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  const form = useController(
    (get) => new EmailVerificationForm(session, get(authRepositoryProvider), get(emailCodeCooldownProvider)),
  )
  const closeWhen = async (isVerified: Promise<boolean>) => {
    if (!(await isVerified)) return
    snackBars.show('emailVerified')
    onClose(true)
  }
  const verify = (event: SubmitEvent) => {
    event.preventDefault()
    void closeWhen(form.verify())
  }
  return (
    <form noValidate onSubmit={verify} className="flex flex-col gap-3">
      <p>{reason === 'settings' ? texts.onceVerifiedYouCanUseYour : texts.verifyYourEmailToUseThis}</p>
      <p>{texts.wellSendACodeToX(session.viewer?.email ?? '')}</p>
      <MailedCodeField
        className="text-ink"
        data-key="emailVerify.code"
        sendKey="emailVerify.send"
        value={form.code}
        onValueChange={form.setCode}
        readOnly={form.verifying.isRunning}
        cooldownKey={form.cooldownKey}
        isSending={form.sending.isRunning}
        canSend
        onSend={() => closeWhen(form.sendCode())}
        error={form.verifyError && say(form.verifyError)}
        hint={form.codeSent && !form.sendError && texts.codeSentCheckYourInboxAnd}
      />
      {form.sendError && <FormError>{say(form.sendError)}</FormError>}
      <div className="dialog-actions">
        <Button kind="secondary" onClick={() => onClose(false)}>
          {texts.notNow}
        </Button>
        <Button type="submit" data-key="emailVerify.submit" busy={form.verifying.isRunning}>
          {texts.verify}
        </Button>
      </div>
    </form>
  )
})

export default EmailVerificationView
