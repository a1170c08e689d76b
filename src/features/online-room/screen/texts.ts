import type { OwnText } from '#core/l10n/table.ts'

export const roomTexts = {
  opponentPassed: {
    en: 'Opponent passed',
    ja: '相手がパスしました',
    ko: '상대가 패스했습니다',
    zhCn: '对手停一手',
    zhTw: '對手停一手',
  },
} satisfies Record<string, OwnText>
