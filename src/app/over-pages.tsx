import { EmailVerificationDialog } from '#features/account/email/email-verification-dialog.tsx'
import { UpdatePrompt } from '#features/settings/update/update-prompt.tsx'
import { QuietBoundary } from './errors/error-boundary.tsx'
import { RequestFailureNotices } from './errors/request-failure-notices.tsx'
import { Awards } from './home/awards.tsx'
import { OwnedLooks } from './owned-looks.tsx'

const views = [UpdatePrompt, RequestFailureNotices, EmailVerificationDialog, Awards, OwnedLooks]

export function OverPages() {
  return views.map((View) => (
    <QuietBoundary key={views.indexOf(View)}>
      <View />
    </QuietBoundary>
  ))
}
