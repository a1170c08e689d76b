import type { OwnText } from '#core/l10n/table.ts'

export const resultTexts = {
  rankGained: { en: 'New rank', ja: '昇級', ko: '승급', zhCn: '升级', zhTw: '升級' },
  rankLost: { en: 'Rank changed', ja: '降級', ko: '강등', zhCn: '降级', zhTw: '降級' },
} satisfies Record<string, OwnText>
