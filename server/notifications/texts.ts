import type { AppUiLocale } from '#core/l10n/locale.ts'

type Outcome = 'WON' | 'LOST' | 'DRAWN'

interface NotificationText {
  readonly title: (name: string) => string
  readonly body: Readonly<Partial<Record<Outcome, string>>>
}

type NotificationTexts = Readonly<Record<AppUiLocale, NotificationText>>

const plain = (title: (name: string) => string): NotificationText => ({ title, body: {} })

/** {name} is the other player. */
export const notificationTexts = {
  FOLLOWED: {
    en: plain((name) => `${name} follows you now`),
    zhCn: plain((name) => `${name} 关注了你`),
    zhTw: plain((name) => `${name} 關注了你`),
    ja: plain((name) => `${name}さんにフォローされました`),
    ko: plain((name) => `${name} 님이 나를 팔로우했어요`),
  },
  GAME_OVER: {
    en: {
      title: (name) => `Your game with ${name} is over`,
      body: { WON: 'You won. Take another look at it.', LOST: 'You lost. Take another look at it.', DRAWN: 'A draw.' },
    },
    zhCn: {
      title: (name) => `你和 ${name} 的对局已结束`,
      body: { WON: '你赢了，来复盘看看吧。', LOST: '你输了，来复盘看看吧。', DRAWN: '和棋。' },
    },
    zhTw: {
      title: (name) => `你和 ${name} 的對局已結束`,
      body: { WON: '你贏了，來覆盤看看吧。', LOST: '你輸了，來覆盤看看吧。', DRAWN: '和棋。' },
    },
    ja: {
      title: (name) => `${name}さんとの対局が終わりました`,
      body: {
        WON: 'あなたの勝ちです。振り返ってみましょう。',
        LOST: 'あなたの負けです。振り返ってみましょう。',
        DRAWN: '引き分けです。',
      },
    },
    ko: {
      title: (name) => `${name} 님과의 대국이 끝났어요`,
      body: { WON: '이겼어요. 다시 한번 살펴보세요.', LOST: '졌어요. 다시 한번 살펴보세요.', DRAWN: '무승부예요.' },
    },
  },
  FRIEND_WAITS: {
    en: plain((name) => `${name} waits for you at the board`),
    zhCn: plain((name) => `${name} 正在棋盘前等你`),
    zhTw: plain((name) => `${name} 正在棋盤前等你`),
    ja: plain((name) => `${name}さんが盤の前で待っています`),
    ko: plain((name) => `${name} 님이 바둑판 앞에서 기다려요`),
  },
} satisfies Record<string, NotificationTexts>

export type NotificationType = keyof typeof notificationTexts

/** In the place of a name that is not there any more. */
export const somebody: Readonly<Record<AppUiLocale, string>> = {
  en: 'A player',
  zhCn: '一位棋友',
  zhTw: '一位棋友',
  ja: 'プレイヤー',
  ko: '탈퇴한 사용자',
}
