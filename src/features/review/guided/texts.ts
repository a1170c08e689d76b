import type { OwnText } from '#core/l10n/table.ts'

export const guideTexts = {
  worse: {
    en: 'There is a better move. Try again or view the variation.',
    ja: 'もっといい手があります。もう一度試すか、変化図を見ましょう。',
    ko: '더 좋은 수가 있어요. 다시 두어 보거나 변화도를 보세요.',
    zhCn: '还有更好的一手。再试一次，或者看变化图。',
    zhTw: '還有更好的一手。再試一次，或者看變化圖。',
  },
  noTryLeft: {
    en: 'Now see the recommended variation.',
    ja: 'おすすめの変化図を見てみましょう。',
    ko: '이제 추천 변화도를 살펴보세요.',
    zhCn: '现在来看推荐的变化图。',
    zhTw: '現在來看推薦的變化圖。',
  },
  withCoach: {
    en: 'Review with a coach',
    ja: 'コーチと検討',
    ko: '코치와 복기하기',
    zhCn: '和教练一起复盘',
    zhTw: '和教練一起覆盤',
  },
} as const satisfies Record<string, OwnText>
