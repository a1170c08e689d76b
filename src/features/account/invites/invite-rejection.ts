import type { PlainTextId } from '#core/l10n/table.ts'

const messages: Readonly<Record<string, PlainTextId>> = {
  CODE_INVALID: 'thatInviteCodeIsntValidSo',
  OWN_CODE: 'youCantUseYourOwnInvite',
  CLAIM_WINDOW_PASSED: 'theTimeToEnterAnInvite',
  ALREADY_BOUND: 'youveAlreadyUsedAnInviteCode',
}

/** Tells why the server did not take an invite code. */
export function inviteRejectionMessage(reason: string): PlainTextId {
  return messages[reason] ?? 'thisAccountCantUseAnInvite'
}
