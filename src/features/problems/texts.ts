import type { OwnText } from '#core/l10n/table.ts'

export const problemTexts = {
  challenges: { en: 'Challenges', zhCn: '解题挑战', zhTw: '解題挑戰', ja: '詰碁に挑戦', ko: '사활 도전' },
  rankByProblems: { en: 'Puzzle rank', zhCn: '解题等级', zhTw: '解題等級', ja: '詰碁の棋力', ko: '사활 단급' },
  noPoint: {
    en: 'There it is. With a hint it brings no point.',
    zhCn: '就在这里。用了提示，这题不计分。',
    zhTw: '就在這裡。用了提示，這題不計分。',
    ja: 'ここです。ヒントを使うと得点にはなりません。',
    ko: '여기예요. 힌트를 쓰면 점수가 오르지 않아요.',
  },
  // From problem to problem. For the moves and steps of one, Chinese has other words.
  toNext: { en: 'Next', zhCn: '下一题', zhTw: '下一題', ja: '次へ', ko: '다음' },
  toPrevious: { en: 'Previous', zhCn: '上一题', zhTw: '上一題', ja: '前へ', ko: '이전' },
  lookAgain: {
    en: 'Look at these again',
    zhCn: '再看看这些题',
    zhTw: '再看看這些題',
    ja: 'もう一度見てみましょう',
    ko: '다시 살펴봐요',
  },
  mistakesStay: {
    en: 'Solve one without help on another day and it goes. It comes back once after 3 days and once after 7.',
    zhCn: '改天不看提示也能做对，就会移出；3 天后和 7 天后还会各出现一次。',
    zhTw: '改天不看提示也能答對，就會移除；3 天後和 7 天後還會各出現一次。',
    ja: '翌日以降にヒントなしで解くと消えます。3日後と7日後に1回ずつまた出てきます。',
    ko: '다른 날 힌트 없이 풀면 사라져요. 3일 뒤와 7일 뒤에 한 번씩 다시 나와요.',
  },
} satisfies Record<string, OwnText>
