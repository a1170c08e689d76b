import type { OwnText } from '#core/l10n/table.ts'

export const homeTexts = {
  xDaysInARow: {
    en: '{days} days in a row',
    ja: '{days}日連続',
    ko: '{days}일 연속',
    zhCn: '连续学习 {days} 天',
    zhTw: '連續學習 {days} 天',
  },
  firstDay: {
    en: 'Day one of a streak',
    ja: '連続1日目',
    ko: '연속 1일째',
    zhCn: '连续学习第 1 天',
    zhTw: '連續學習第 1 天',
  },
  solveOneToBegin: {
    en: 'One solved problem starts it.',
    ja: '1問解くと始まります。',
    ko: '한 문제만 풀면 시작돼요.',
    zhCn: '解开一道题就开始了。',
    zhTw: '解開一題就開始了。',
  },
  xMoreToday: {
    en: "{count} more to finish today's problems.",
    ja: '今日の問題はあと{count}問です。',
    ko: '오늘의 문제가 {count}개 남았어요.',
    zhCn: '今天的题还剩 {count} 道。',
    zhTw: '今天的題目還剩 {count} 題。',
  },
  xToSolveAgain: {
    en: '{count} to solve again',
    ja: 'もう一度解く問題：{count}問',
    ko: '다시 풀 문제 {count}개',
    zhCn: '{count} 道题等你重做',
    zhTw: '{count} 題等你重做',
  },
} satisfies Record<string, OwnText>
