/** What the app's catalogue does not say. */
export const transferTexts = {
  everythingMovesWithYou: {
    en: 'Learning progress, game records, membership, gold, and Puzzle Climb rating all move with you.',
    zhCn: '学习进度、棋谱、会员、金币和解题天梯分数都会一起带过去。',
    zhTw: '學習進度、棋譜、會員、金幣和解題天梯分數都會一起帶過去。',
    ja: '学習の進み具合、棋譜、メンバーシップ、ゴールド、ラダートレーニングのレーティングは、すべて引き継がれます。',
    ko: '학습 진행 상황, 기보, 멤버십, 골드, 사활 등반 점수는 모두 그대로 옮겨져요.',
  },
}
