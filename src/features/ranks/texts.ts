import type { OwnText } from '#core/l10n/table.ts'

export const rankTexts = {
  noPlaceYet: { en: 'No place yet', ja: '順位なし', ko: '순위 없음', zhCn: '暂无名次', zhTw: '暫無名次' },
} satisfies Record<string, OwnText>
