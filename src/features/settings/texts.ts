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
} satisfies Record<string, OwnText>
