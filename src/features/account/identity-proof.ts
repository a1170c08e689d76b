import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { AppLocalizations, OwnText } from '#core/l10n/table.ts'
import type { AuthProvider } from './auth-repository.ts'
import type { ProviderCredential } from './provider-sources.ts'

/** Shows that it is really the player who asks for a grave change; travels inside the request for that change. */
export type IdentityProof =
  | { readonly password: string }
  | {
      readonly provider: AuthProvider
      /** The provider's identity token. */
      readonly proof: string
      readonly nonce: string
      readonly authorizationCode?: string
    }

export function providerProof(provider: AuthProvider, credential: ProviderCredential): IdentityProof {
  const { token: proof, nonce, authorizationCode } = credential
  return { provider, proof, nonce, ...(authorizationCode && { authorizationCode }) }
}

const notConfirmed: OwnText = {
  en: "We couldn't confirm it's you. Try again.",
  zhCn: '无法确认是你本人，请重试。',
  zhTw: '無法確認是你本人，請再試一次。',
  ja: 'ご本人であることを確認できませんでした。もう一度お試しください。',
  ko: '본인 확인을 하지 못했어요. 다시 시도해 주세요.',
}

/** What to tell a player whose proof was refused; undefined when the refusal has another reason. */
export function proofRefusalText(code: string | undefined, texts: AppLocalizations, locale: AppUiLocale) {
  const refusals: Readonly<Record<string, string>> = {
    CURRENT_PASSWORD_INVALID: texts.thatPasswordIsNotCorrectTry,
    REAUTH_FAILED: notConfirmed[locale],
    RATE_LIMITED: texts.tooManyAttemptsTryAgainLater,
    APPLE_REAUTH_REQUIRED: texts.thisAccountUsesSignInWith,
  }
  return refusals[code ?? '']
}
