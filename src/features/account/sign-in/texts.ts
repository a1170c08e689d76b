import type { OwnText } from '#core/l10n/table.ts'

/** Apart from the account's other texts: these load with the first page of a new device. */
export const signInTexts = {
  invitedToGame: {
    en: 'A friend has invited you to a game',
    zhCn: '好友邀请你来下棋',
    zhTw: '好友邀請你來下棋',
    ja: '友達が対局に誘っています',
    ko: '친구가 대국에 초대했어요',
  },
  // The seat may be taken by now: a link that went to several people, or some days ago.
  signInAndSitDown: {
    en: 'Sign in or create an account. If the seat is still free, you sit down at once.',
    zhCn: '登录或注册后，如果座位还空着，马上就能入座。',
    zhTw: '登入或註冊後，如果座位還空著，馬上就能入座。',
    ja: 'ログインするかアカウントを作ると、席が空いていればすぐに対局できます。',
    ko: '로그인하거나 가입해 주세요. 자리가 아직 비어 있으면 바로 대국할 수 있어요.',
  },
  notForGuests: {
    en: 'What you wanted to open needs an account.',
    zhCn: '你要打开的内容需要登录后才能查看。',
    zhTw: '你要開啟的內容需要登入後才能查看。',
    ja: '開こうとしたページを見るには、ログインが必要です。',
    ko: '열려던 페이지는 로그인해야 볼 수 있어요.',
  },
  notConnectedYet: {
    en: "Can't connect yet. You get in as soon as the server answers.",
    zhCn: '暂时还没连上，连上后马上带你进入。',
    zhTw: '暫時還沒連上，連上後馬上帶你進入。',
    ja: 'まだ接続できていません。つながりしだい始まります。',
    ko: '아직 연결되지 않았어요. 연결되면 바로 시작돼요.',
  },
  wrongCredentials: {
    en: 'The email or password is not correct',
    zhCn: '邮箱或密码不正确',
    zhTw: '電子郵件或密碼不正確',
    ja: 'メールアドレスまたはパスワードが正しくありません',
    ko: '이메일 또는 비밀번호가 올바르지 않아요',
  },
} satisfies Readonly<Record<string, OwnText>>
