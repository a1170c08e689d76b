import type { OwnText } from '#core/l10n/table.ts'

export const pathTexts = {
  lesson: { en: 'Lesson', ja: 'レッスン', ko: '강의', zhCn: '本课', zhTw: '本課' },
} satisfies Record<string, OwnText>
