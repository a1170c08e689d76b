import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { LateCode, LateView } from '#ui/kit/overlay/late-view.tsx'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { emailVerificationPromptProvider } from './email-verification.ts'
import type { EmailVerificationViewProps } from './email-verification-view.tsx'

const verificationView = new LateCode<EmailVerificationViewProps>(() => import('./email-verification-view.tsx'))

/** Stands once, beside the pages. */
export const EmailVerificationDialog = observer(function EmailVerificationDialog() {
  const texts = useTexts()
  const prompt = useService(emailVerificationPromptProvider)
  useEffect(() => prompt.start(), [prompt])
  return (
    <Dialog
      data-key="emailVerify"
      open={prompt.isOpen}
      onClose={() => prompt.close(false)}
      title={texts.verifyYourEmail}
    >
      <LateView code={verificationView} props={{ reason: prompt.reason, onClose: prompt.close }} />
    </Dialog>
  )
})
