import type { OwnText } from '#core/l10n/table.ts'

export const settingsTexts = {
  whiteTheme: { en: 'White', ja: 'ホワイト', ko: '화이트', zhTw: '簡白', zhCn: '简白' },
  languageNotChanged: {
    en: "Couldn't change the language. Please try again.",
    ja: '言語を変更できませんでした。もう一度お試しください。',
    ko: '언어를 바꾸지 못했어요. 다시 시도해 주세요.',
    zhTw: '無法更改語言，請再試一次。',
    zhCn: '无法更改语言，请重试。',
  },
  xCharactersLeft: {
    en: '{count} characters left',
    ja: 'あと{count}文字',
    ko: '{count}자 남음',
    zhTw: '還可輸入 {count} 個字元',
    zhCn: '还可输入 {count} 个字符',
  },
  reportNotSent: {
    en: "Couldn't send it now. We'll try again later.",
    ja: '今は送信できませんでした。後で自動的に再送します。',
    ko: '지금은 보내지 못했어요. 나중에 다시 보낼게요.',
    zhTw: '現在無法送出，稍後會自動再試。',
    zhCn: '现在无法提交，稍后会自动重试。',
  },
  removeFromDevice: {
    en: 'Remove from this device',
    ja: 'この端末から削除',
    ko: '이 기기에서 삭제',
    zhTw: '從這台裝置移除',
    zhCn: '从本机删除',
  },
  engineFilesNote: {
    en: 'They let you play and review without a network.',
    ja: '通信がなくても対局と検討ができます。',
    ko: '네트워크 없이도 두고 복기할 수 있어요.',
    zhTw: '有了它們，沒有網路也能下棋和覆盤。',
    zhCn: '有了它们，没有网络也能下棋和复盘。',
  },
  engineFilesAutomatic: {
    en: 'Fetches them in the background, before you need them.',
    ja: '必要になる前に、バックグラウンドで取得します。',
    ko: '필요하기 전에 미리 받아 둬요.',
    zhTw: '在需要之前，先在背景下載。',
    zhCn: '在需要之前，先在后台下载。',
  },
} satisfies Record<string, OwnText>
