import { jsonMapOrEmpty, optionalList, parseIsoDate, trimmedText } from '#core/json.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations, PlainTextId } from '#core/l10n/table.ts'
import { accountTexts } from './texts.ts'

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
const runningThings: Readonly<Record<string, PlainTextId>> = {
  ACTIVE_GAME: 'aGameIsInProgressFinish',
  REMOTE_ROOM: 'aGameIsInProgressFinish',
  IN_MATCH_QUEUE: 'youAreInTheMatchQueue',
  ACTIVE_ASSESSMENT: 'aRankAssessmentIsInProgress',
  TRANSFER_IN_PROGRESS: 'aRegionChangeIsAlreadyIn',
}

const obstaclesToMoving: Readonly<Record<string, PlainTextId>> = {
  ...runningThings,
  GROUP_OWNER: 'youOwnAGroupDissolveIt',
  COOLDOWN: 'youCanChangeRegionOnceA',
  TARGET_UNAVAILABLE: 'thatRegionCantBeReachedRight',
  SCHEMA_MISMATCH: 'theServiceIsBeingUpdatedTry',
  USERNAME_TAKEN: 'yourUserNameIsTakenIn',
  ACCOUNT_NOT_RECOVERABLE: 'verifyYourEmailOrLinkGoogleOrAppleBefore',
}

export type ExplainBlocker = (code: string | undefined, texts: AppLocalizations, locale: AppUiLocale) => string

const explainWith =
  (known: Readonly<Record<string, PlainTextId>>, otherwise: PlainTextId): ExplainBlocker =>
  (code = '', texts, locale) =>
    code === 'PENDING_ORDER'
      ? accountTexts.purchaseStillRunning[locale]
      : texts[Object.hasOwn(known, code) ? known[code]! : otherwise]

export const regionBlockerMessage = explainWith(obstaclesToMoving, 'yourAccountCantChangeRegionRight')
export const deletionBlockerMessage = explainWith(runningThings, 'yourAccountCantBeDeletedRight')
