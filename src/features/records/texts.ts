import type { OwnText } from '#core/l10n/table.ts'

export const recordTexts = {
  gamesDidNotCome: {
    en: "Couldn't load your games",
    ja: '対局を読み込めませんでした',
    ko: '대국을 불러오지 못했어요',
    zhCn: '对局加载失败',
    zhTw: '對局載入失敗',
  },
  gamesComeHere: {
    en: 'Your games against people and coaches are kept here, so you can look back at them.',
    ja: '人やコーチとの対局はここに残り、いつでも振り返れます。',
    ko: '사람이나 코치와 둔 대국은 여기에 남아 언제든 다시 볼 수 있어요.',
    zhCn: '和棋友、教练下的棋都会留在这里，随时可以回看。',
    zhTw: '和棋友、教練下的棋都會留在這裡，隨時可以回看。',
  },
  notAmongYours: {
    en: 'This game is not among yours',
    ja: 'この対局はあなたの棋譜にありません',
    ko: '내 기보에 없는 대국이에요',
    zhCn: '你的棋谱里没有这盘棋',
    zhTw: '你的棋譜裡沒有這盤棋',
  },
  noLongerShown: {
    en: 'This game is no longer shared',
    ja: 'この対局の共有は終了しました',
    ko: '이 대국은 더 이상 공유되지 않아요',
    zhCn: '这盘棋已停止分享',
    zhTw: '這盤棋已停止分享',
  },
  playAGame: {
    en: 'Play a game',
    ja: '対局する',
    ko: '대국하기',
    zhCn: '去下棋',
    zhTw: '去下棋',
  },
} satisfies Record<string, OwnText>
