import { jsonMapOrEmpty, optionalList, parseIsoDate, trimmedText } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { Refusals } from '#core/net/explain.ts'
import { accountTexts } from '../texts.ts'

/** Why an account cannot move to another region, or be deleted, right now. */
export interface TransferBlocker {
  readonly code: string
  readonly availableAt?: Date | undefined
}

export function parseBlockers(value: unknown): readonly TransferBlocker[] {
  return (optionalList(value, 'blockers') ?? []).map(jsonMapOrEmpty).map(({ code, availableAt }) => ({
    code: trimmedText(code) ?? 'BLOCKED_DATA',
    availableAt: parseIsoDate(availableAt),
  }))
}

/** What keeps an account where it is, whatever is to become of it. */
const runningThings: Refusals = {
  PENDING_ORDER: accountTexts.purchaseStillRunning,
  ACTIVE_GAME: 'aGameIsInProgressFinish',
  REMOTE_ROOM: 'aGameIsInProgressFinish',
  IN_MATCH_QUEUE: 'youAreInTheMatchQueue',
  ACTIVE_ASSESSMENT: 'aRankAssessmentIsInProgress',
  TRANSFER_IN_PROGRESS: 'aRegionChangeIsAlreadyIn',
}

const obstaclesToMoving: Refusals = {
  ...runningThings,
  GROUP_OWNER: 'youOwnAGroupDissolveIt',
  COOLDOWN: 'youCanChangeRegionOnceA',
  TARGET_UNAVAILABLE: 'thatRegionCantBeReachedRight',
  SCHEMA_MISMATCH: 'theServiceIsBeingUpdatedTry',
  USERNAME_TAKEN: 'yourUserNameIsTakenIn',
  ACCOUNT_NOT_RECOVERABLE: 'verifyYourEmailOrLinkGoogleOrAppleBefore',
}

/** Says what a blocker is, by its code. */
export type SayBlocker = (code: string | undefined) => Sayable

const sayWith =
  (known: Refusals, otherwise: Sayable): SayBlocker =>
  (code = '') =>
    Object.hasOwn(known, code) ? known[code]! : otherwise

export const regionBlockerMessage = sayWith(obstaclesToMoving, 'yourAccountCantChangeRegionRight')
export const deletionBlockerMessage = sayWith(runningThings, 'yourAccountCantBeDeletedRight')
