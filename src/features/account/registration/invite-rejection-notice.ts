import { inviteRejectionMessage } from '#features/account/invites/invite-rejection.ts'
import { snackBarsProvider } from '#ui/kit/overlay/snack-bars.ts'
import { useService } from '#ui/services.ts'
import { sessionControllerProvider } from '../session.ts'

/** Tells who has just come in why their invite code was not taken, if it was not. */
export function useInviteRejectionNotice(): () => void {
  const session = useService(sessionControllerProvider)
  const snackBars = useService(snackBarsProvider)
  return () => {
    const reason = session.takeInviteRejected()
    if (reason) snackBars.show(inviteRejectionMessage(reason))
  }
}
