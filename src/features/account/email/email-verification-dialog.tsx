import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { loadedLater } from '#ui/kit/overlay/overlay-views.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { emailVerificationPromptProvider } from './email-verification.ts'

const EmailVerificationView = loadedLater(() => import('./email-verification-view.tsx'))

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
      <EmailVerificationView reason={prompt.reason} onClose={prompt.close} />
    </Dialog>
  )
})
