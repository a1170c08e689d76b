import type { OwnText } from '#core/l10n/table.ts'

export const homeTexts = {
  xDaysInARow: {
    en: '{days} days in a row',
    ja: '{days}日連続',
    ko: '{days}일 연속',
    zhCn: '连续 {days} 天',
    zhTw: '連續 {days} 天',
  },
  firstDay: {
    en: 'Day one of a streak',
    ja: '連続1日目',
    ko: '연속 1일째',
    zhCn: '连续第 1 天',
    zhTw: '連續第 1 天',
  },
  xToSolveAgain: {
    en: '{count} to solve again',
    ja: 'もう一度解く問題：{count}問',
    ko: '다시 풀 문제 {count}개',
    zhCn: '{count} 道题等你重做',
    zhTw: '{count} 題等你重做',
  },
} satisfies Record<string, OwnText>

/** What the coach says to somebody new, by what comes next. */
export const firstStepTexts = {
  lesson: {
    title: {
      en: 'Begin with {coach}',
      ja: '{coach}と始める',
      ko: '{coach}의 첫 강의',
      zhCn: '跟 {coach} 开始吧',
      zhTw: '跟 {coach} 開始吧',
    },
    line: {
      en: 'New to Go? Your first stone takes a minute.',
      ja: '囲碁は初めてですか？最初の一手は1分でわかります。',
      ko: '바둑이 처음이세요? 첫 돌을 두는 데 1분이면 돼요.',
      zhCn: '没下过围棋？一分钟就能落下第一颗子。',
      zhTw: '沒下過圍棋？一分鐘就能落下第一顆子。',
    },
  },
  nextLesson: {
    title: {
      en: 'Go on with {coach}',
      ja: '{coach}と続ける',
      ko: '{coach}의 다음 강의',
      zhCn: '跟 {coach} 继续学',
      zhTw: '跟 {coach} 繼續學',
    },
    line: {
      en: 'Step by step to your first win.',
      ja: '一歩ずつ、最初の勝利へ。',
      ko: '한 걸음씩, 첫 승리까지 가요.',
      zhCn: '一步一步，走向你的第一场胜利。',
      zhTw: '一步一步，走向你的第一場勝利。',
    },
  },
  game: {
    title: {
      en: 'Time for a game',
      ja: '対局してみましょう',
      ko: '이제 한 판 둬요',
      zhCn: '来下一盘吧',
      zhTw: '來下一盤吧',
    },
    line: {
      en: 'A small board, a gentle opponent, no clock.',
      ja: '小さな碁盤でやさしい相手と。時計はありません。',
      ko: '작은 판에서 쉬운 상대와 시간제한 없이 둬요.',
      zhCn: '小棋盘，温和的对手，不计时。',
      zhTw: '小棋盤，溫和的對手，不計時。',
    },
  },
  coachGame: {
    title: {
      en: 'Time for a game with {coach}',
      ja: '{coach}と対局しましょう',
      ko: '{coach} 코치와 한 판 둬요',
      zhCn: '跟 {coach} 下一盘吧',
      zhTw: '跟 {coach} 下一盤吧',
    },
    line: {
      en: 'A small board, no clock, and a hint whenever you like.',
      ja: '小さな碁盤で、時計なし。ヒントはいつでもどうぞ。',
      ko: '작은 판에서 시간제한 없이 두고, 힌트는 언제든 받아요.',
      zhCn: '小棋盘，不计时，随时可以让教练支招。',
      zhTw: '小棋盤，不計時，隨時可以請教練支招。',
    },
  },
} satisfies Record<string, Record<'title' | 'line', OwnText>>
