import type { OwnText } from '#core/l10n/table.ts'

export const ladderTexts = {
  signInToClimb: {
    en: 'Sign in to climb',
    zhCn: '登录后开始登梯',
    zhTw: '登入後開始登梯',
    ja: 'ログインして挑戦しましょう',
    ko: '로그인하고 등반을 시작해요',
  },
  yourProgressIsKept: {
    en: 'Your account keeps every group that you clear.',
    zhCn: '通过的每一关都会保存在你的账号里。',
    zhTw: '通過的每一關都會存在你的帳號裡。',
    ja: 'クリアしたグループはアカウントに保存されます。',
    ko: '통과한 그룹은 모두 계정에 저장돼요.',
  },
} satisfies Record<string, OwnText>
