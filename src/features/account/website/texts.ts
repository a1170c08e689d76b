import type { OwnText } from '#core/l10n/table.ts'

export const websiteTexts = {
  signInHereToo: {
    en: 'Sign in here too?',
    zhCn: '也在这里登录吗？',
    zhTw: '也在這裡登入嗎？',
    ja: 'ここでもログインしますか？',
    ko: '여기서도 로그인할까요?',
  },
  onlyFromYourApp: {
    en: 'Only do so if you came here from the app on this device, not by a link that somebody sent you.',
    zhCn: '只有从本机的应用来到这里时才登录。如果是别人发来的链接，请不要登录。',
    zhTw: '只有從這台裝置的 App 來到這裡時才登入。如果是別人傳來的連結，請不要登入。',
    ja: 'この端末のアプリから開いた場合だけにしてください。人から届いたリンクで開いた場合は、ログインしないでください。',
    ko: '이 기기의 앱에서 열었을 때만 로그인하세요. 다른 사람이 보낸 링크로 열었다면 로그인하지 마세요.',
  },
  goOnSignedOut: {
    en: 'Continue without signing in',
    zhCn: '不登录，直接继续',
    zhTw: '不登入，直接繼續',
    ja: 'ログインせずに続ける',
    ko: '로그인하지 않고 계속',
  },
} satisfies Record<string, OwnText>
