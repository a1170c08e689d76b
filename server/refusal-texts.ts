import type { AppUiLocale } from '#core/l10n/locale.ts'

/** Refusals that the app shows as they come. For all others it has words of its own. {minutes} is how long to wait. */
export const refusalTexts: Readonly<Record<string, Readonly<Record<AppUiLocale, string>>>> = {
  INVALID_CREDENTIALS: {
    en: 'The email or password is not correct.',
    zhCn: '邮箱或密码不正确。',
    zhTw: '電子郵件或密碼不正確。',
    ja: 'メールアドレスまたはパスワードが正しくありません。',
    ko: '이메일 또는 비밀번호가 올바르지 않아요.',
  },
  ACCOUNT_DISABLED: {
    en: 'This account has been disabled.',
    zhCn: '此账号已被停用。',
    zhTw: '此帳號已被停用。',
    ja: 'このアカウントは停止されています。',
    ko: '이 계정은 사용이 정지됐어요.',
  },
  RESET_CODE_INVALID: {
    en: 'That code is wrong or has expired. Check it or send a new one.',
    zhCn: '验证码错误或已过期，请检查或重新发送。',
    zhTw: '驗證碼錯誤或已過期，請檢查或重新傳送。',
    ja: 'コードが間違っているか、期限が切れています。確認するか、もう一度送信してください。',
    ko: '코드가 틀렸거나 만료됐어요. 확인하거나 새로 받아 주세요.',
  },
  RATE_LIMITED: {
    en: 'Too many attempts. Try again in {minutes} min.',
    zhCn: '尝试次数过多，请在 {minutes} 分钟后重试。',
    zhTw: '嘗試次數過多，請在 {minutes} 分鐘後重試。',
    ja: '試行回数が多すぎます。{minutes}分後にもう一度お試しください。',
    ko: '시도 횟수가 너무 많아요. {minutes}분 후에 다시 시도해 주세요.',
  },
}
