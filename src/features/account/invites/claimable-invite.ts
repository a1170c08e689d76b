import type { Get } from '#core/container.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { inviteServiceProvider, isInviteClaimOpen } from './invite-service.ts'
import { pendingInviteProvider } from './pending-invite.ts'

/** The code that waits on this device, if the player can use it; one that never will be of use is forgotten. */
export async function claimableInvite(get: Get): Promise<string | undefined> {
  const pending = get(pendingInviteProvider)
  try {
    const code = await pending.readPendingInviteCode()
    if (!code || !get(sessionControllerProvider).viewer) return undefined
    const info = await get(inviteServiceProvider).myInvite(1)
    if (info && isInviteClaimOpen(info) && info.code !== code) return code
    await pending.clearPendingInviteCode()
  } catch (error) {
    console.warn(`Pending invite check failed: ${error}`)
  }
  return undefined
}
