import { observer } from 'mobx-react-lite'
import { useEffect } from 'react'
import { clipboardProvider } from '#core/platform/clipboard.ts'
import { shareSheetProvider } from '#core/platform/share.ts'
import { emailVerificationPromptProvider } from '#features/account/email/email-verification.ts'
import { inviteServiceProvider, isInviteClaimOpen } from '#features/account/invites/invite-service.ts'
import { pendingInviteProvider } from '#features/account/invites/pending-invite.ts'
import { useAnswer } from '#ui/answer.ts'
import { useController } from '#ui/controller.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { useOwnTexts, useTexts } from '#ui/texts.ts'
import { InviteClaim } from './invite-claim.ts'
import { InviteClaimDialog } from './invite-claim-dialog.tsx'
import { InviteView } from './invite-view.tsx'
import { inviteTexts } from './texts.ts'

/** `claim` is a code that came by a link. */
export default observer(function InvitePage({ claim: linked }: { claim?: string | undefined }) {
  const texts = useTexts()
  const own = useOwnTexts(inviteTexts)
  const invites = useService(inviteServiceProvider)
  const clipboard = useService(clipboardProvider)
  const shareSheet = useService(shareSheetProvider)
  const verification = useService(emailVerificationPromptProvider)
  const snackBars = useService(snackBarsProvider)
  const claim = useController((get) => new InviteClaim(invites, get(pendingInviteProvider), snackBars))
  const answer = useAnswer(['invites'], () => invites.myInvite())
  const info = answer.data
  useEffect(() => {
    if (info) claim.offer(linked, info)
  }, [claim, linked, info])

  const copy = async () => {
    if (info && (await clipboard.writeText(info.code))) snackBars.show('inviteCodeCopied')
  }
  const share = async () => {
    if (!info) return
    const text = own.shareText.replace('{code}', info.code).replace('{link}', info.link)
    const outcome = await shareSheet.share({ title: texts.inviteFriends, text })
    if (outcome === 'copied') snackBars.show('inviteCopied')
  }
  return (
    <>
      <InviteView
        invites={answer}
        claimDeadline={info && isInviteClaimOpen(info) ? info.claimDeadline : undefined}
        onCopy={copy}
        onShare={share}
        onVerify={() => void verification.promptEmailVerification()}
        onClaim={() => claim.open()}
      />
      <InviteClaimDialog
        open={claim.isOpen}
        onClose={claim.close}
        code={claim.code}
        onCode={claim.setCode}
        isWrong={claim.isWrong}
        onSubmit={claim.submit}
      />
    </>
  )
})
