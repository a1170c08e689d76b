import { jsonMapOrEmpty, optionalList, parseIsoDate, trimmedText } from '#core/json.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations, OwnText, PlainTextId } from '#core/l10n/table.ts'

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

const purchaseStillRunning: OwnText = {
  en: 'A purchase is still being processed. Try again later.',
  zhCn: '有一笔购买还在处理中，请稍后重试。',
  zhTw: '有一筆購買仍在處理中，請稍後重試。',
  ja: '購入の処理が終わっていません。後でもう一度お試しください。',
  ko: '아직 처리 중인 구매가 있어요. 나중에 다시 시도해 주세요.',
}

type Explain = (code: string | undefined, texts: AppLocalizations, locale: AppUiLocale) => string

const explainWith =
  (known: Readonly<Record<string, PlainTextId>>, otherwise: PlainTextId): Explain =>
  (code = '', texts, locale) =>
    code === 'PENDING_ORDER'
      ? purchaseStillRunning[locale]
      : texts[Object.hasOwn(known, code) ? known[code]! : otherwise]

export const regionBlockerMessage = explainWith(obstaclesToMoving, 'yourAccountCantChangeRegionRight')
export const deletionBlockerMessage = explainWith(runningThings, 'yourAccountCantBeDeletedRight')
