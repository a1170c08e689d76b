import type { OwnText } from '#core/l10n/table.ts'

export const trainingTexts = {
  aiPassed: {
    en: 'AI passed',
    ja: 'AIがパスしました',
    ko: 'AI가 패스했어요',
    zhCn: 'AI 停了一手',
    zhTw: 'AI 停了一手',
  },
  cloudConsent: {
    en: 'Finished games are sent to the server, which looks at your mistakes more closely.',
    ja: '終局した対局をサーバーに送り、ミスをさらに詳しく解析します。',
    ko: '끝난 대국을 서버로 보내 실수를 더 자세히 분석해요.',
    zhCn: '对局结束后会上传到服务器，更仔细地分析你的失误。',
    zhTw: '對局結束後會上傳到伺服器，更仔細地分析你的失誤。',
  },
  keptForPractice: {
    en: 'Saved to mistake practice',
    ja: '「ミスの練習」に追加しました',
    ko: '‘실수 연습’에 저장했어요',
    zhCn: '已加入「失误练习」',
    zhTw: '已加入「失誤練習」',
  },
  couldNotJudge: {
    en: "That move couldn't be checked. Try again.",
    ja: 'その手を判定できませんでした。もう一度お試しください。',
    ko: '그 수를 확인하지 못했어요. 다시 시도해 주세요.',
    zhCn: '无法判断这手棋，请重试。',
    zhTw: '無法判斷這手棋，請重試。',
  },
} as const satisfies Record<string, OwnText>
