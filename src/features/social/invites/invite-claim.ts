import { makeAutoObservable } from 'mobx'
import { jsonMapOrEmpty, optionalTextForm } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain } from '#core/net/explain.ts'
import { apiErrorBody, apiErrorCode } from '#core/net/failure.ts'
import { normalizeInviteCode } from '#features/account/invites/invite-code.ts'
import { inviteRejectionMessage } from '#features/account/invites/invite-rejection.ts'
import { type InviteInfo, type InviteService, isInviteClaimOpen } from '#features/account/invites/invite-service.ts'
import type { PendingInvite } from '#features/account/invites/pending-invite.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'

const refusals = {
  INVITE_CODE_INVALID: 'thatInviteCodeDoesntLookRight',
  RATE_LIMITED: 'tooManyTriesPleaseTryAgain',
  FEATURE_DISABLED: 'theInviteProgramHasEnded',
} as const satisfies Readonly<Record<string, Sayable>>

function messageOf(error: unknown): Sayable {
  if (apiErrorCode(error) !== 'INVITE_NOT_ELIGIBLE') return explain(error, refusals)
  const { reason } = jsonMapOrEmpty(apiErrorBody(error).extensions)
  return inviteRejectionMessage(optionalTextForm(reason) ?? '')
}

/** Says who has invited the player, by the code that a friend has sent. */
export class InviteClaim {
  isOpen = false
  code = ''
  isWrong = false
  private hasOffered = false

  constructor(
    private readonly service: Pick<InviteService, 'claimInvite'>,
    private readonly pending: Pick<PendingInvite, 'clearPendingInviteCode'>,
    private readonly snackBars: Pick<SnackBars, 'show'>,
  ) {
    makeAutoObservable<this, 'hasOffered'>(this, { hasOffered: false }, { autoBind: true, deep: false })
  }

  /** A code that came by a link is offered once, when the player can use it at all. */
  offer(linked: string | undefined, info: InviteInfo) {
    const code = normalizeInviteCode(linked)
    if (!code || this.hasOffered) return
    this.hasOffered = true
    if (isInviteClaimOpen(info) && code !== info.code) this.open(code)
    else void this.pending.clearPendingInviteCode()
  }

  open(code = '') {
    this.setCode(code)
    this.isOpen = true
  }

  close() {
    this.isOpen = false
  }

  setCode(code: string) {
    this.code = code
    this.isWrong = false
  }

  async submit() {
    const code = normalizeInviteCode(this.code)
    if (!code) {
      this.isWrong = true
      return
    }
    this.close()
    try {
      await this.service.claimInvite(code)
      this.snackBars.show('inviteCodeAdded')
    } catch (error) {
      this.snackBars.show(messageOf(error))
      // Who tried too often, or was not heard, tries again.
      const refusal = apiErrorCode(error)
      if (!refusal || refusal === 'RATE_LIMITED') return
    }
    await this.pending.clearPendingInviteCode()
  }
}
