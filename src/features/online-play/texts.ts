import type { OwnText } from '#core/l10n/table.ts'

export const playTexts = {
  rated: { en: 'Rated', ja: 'レート対局', ko: '레이팅 대국', zhCn: '计分局', zhTw: '計分局' },
  open: { en: 'Open', ja: '開く', ko: '열기', zhCn: '打开', zhTw: '打開' },
} satisfies Record<string, OwnText>
