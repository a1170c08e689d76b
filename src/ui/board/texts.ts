import type { OwnText } from '#core/l10n/table.ts'

/** What the catalogue has no words for: there "play" is a game, and "whole board" a way to judge one. */
export const boardTexts = {
  /** Puts the chosen stone on the board. */
  play: { en: 'Play', ja: '着手', ko: '착수', zhTw: '落子', zhCn: '落子' },
  /** A stone that will be taken off. */
  dead: { en: 'dead', ja: '死に石', ko: '사석', zhTw: '死子', zhCn: '死子' },
  showWholeBoard: {
    en: 'Show the whole board',
    ja: '盤全体を表示',
    ko: '바둑판 전체 보기',
    zhCn: '显示整个棋盘',
    zhTw: '顯示整個棋盤',
  },
} satisfies Record<string, OwnText>
