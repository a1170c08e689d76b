import type { OwnText } from '#core/l10n/table.ts'

export const workspaceTexts = {
  afterHint: {
    en: 'After a hint',
    ja: 'ヒントを見たあと',
    ko: '힌트를 본 뒤',
    zhCn: '支招之后',
    zhTw: '支招之後',
  },
  nothingPlayed: {
    en: 'No move was played in this game, so there is nothing to analyze.',
    ja: 'この対局には着手がないため、解析するものがありません。',
    ko: '이 대국에는 둔 수가 없어 분석할 내용이 없어요.',
    zhCn: '这盘棋没有落子，没有可分析的内容。',
    zhTw: '這盤棋沒有落子，沒有可分析的內容。',
  },
  needsAnalysis: {
    en: 'This works once the game has been analyzed.',
    ja: '対局の解析が終わると使えます。',
    ko: '대국 분석이 끝나면 사용할 수 있어요.',
    zhCn: '对局分析完成后才能使用。',
    zhTw: '對局分析完成後才能使用。',
  },
  positionChanged: {
    en: 'The position has changed',
    ja: '局面が変わりました',
    ko: '국면이 바뀌었어요',
    zhCn: '局面已变化',
    zhTw: '局面有變化',
  },
  recalculatesHere: {
    en: 'Applying this recalculates the full curve on this device. The original game record will not change.',
    ja: '適用すると、この端末で勝率グラフ全体を再計算します。元の棋譜は変わりません。',
    ko: '적용하면 이 기기에서 승률 그래프 전체를 다시 계산해요. 원래 기보는 바뀌지 않아요.',
    zhCn: '应用后，会在本机重新计算整条曲线，原棋谱不变。',
    zhTw: '套用後，會在本機重新計算整條曲線，原本的棋譜不會改變。',
  },
} as const satisfies Record<string, OwnText>
