import type { OwnText } from '#core/l10n/table.ts'

export const problemTexts = {
  timedSet: { en: 'Timed set', zhCn: '限时练习', zhTw: '限時練習', ja: '時間制限セット', ko: '시간제한 세트' },
  challenges: { en: 'Challenges', zhCn: '解题挑战', zhTw: '解題挑戰', ja: '詰碁に挑戦', ko: '사활 도전' },
  rankByProblems: { en: 'Puzzle rank', zhCn: '解题等级', zhTw: '解題等級', ja: '詰碁の棋力', ko: '사활 단급' },
} satisfies Record<string, OwnText>
