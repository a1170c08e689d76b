import type { OwnText } from '#core/l10n/table.ts'

/** What every kind of game says. */
export const gameTexts = {
  youResigned: { en: 'You resigned', ja: 'あなたの投了です', ko: '기권했어요', zhCn: '你认输了', zhTw: '你認輸了' },
} satisfies Record<string, OwnText>
