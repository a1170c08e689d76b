import type { OwnText } from '#core/l10n/table.ts'

export const groupTexts = {
  textIsTooLong: {
    en: 'This text is too long. Make it shorter.',
    ja: '文章が長すぎます。短くしてください。',
    ko: '글이 너무 길어요. 줄여 주세요.',
    zhCn: '文字太长了，请缩短一些。',
    zhTw: '文字太長了，請縮短一些。',
  },
  noSuchClub: {
    en: "This club doesn't exist, or it is private.",
    ja: 'このグループは存在しないか、非公開です。',
    ko: '없거나 비공개인 그룹이에요.',
    zhCn: '这个群不存在或未公开。',
    zhTw: '這個群組不存在或未公開。',
  },
} satisfies Record<string, OwnText>
