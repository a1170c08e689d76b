import type { OwnText } from '#core/l10n/table.ts'

export const groupTexts = {
  textIsTooLong: {
    en: 'This text is too long. Make it shorter.',
    ja: '文章が長すぎます。短くしてください。',
    ko: '글이 너무 길어요. 줄여 주세요.',
    zhCn: '文字太长了，请缩短一些。',
    zhTw: '文字太長了，請縮短一些。',
  },
} satisfies Record<string, OwnText>
