import type { OwnText } from '#core/l10n/table.ts'

export const resultTexts = {
  youDeclined: {
    en: 'You declined the invitation',
    ja: '招待を断りました',
    ko: '초대를 거절했어요',
    zhCn: '你谢绝了邀请',
    zhTw: '你謝絕了邀請',
  },
  youWereLate: {
    en: 'You were not ready in time',
    ja: '時間内に準備できませんでした',
    ko: '제시간에 준비하지 못했어요',
    zhCn: '你没有及时准备好',
    zhTw: '你沒有及時準備好',
  },
  opponentIsBusy: {
    en: 'Your opponent is in another game.',
    ja: '相手は別の対局中です。',
    ko: '상대가 다른 대국을 두고 있어요.',
    zhCn: '对手正在下另一盘棋。',
    zhTw: '對手正在下另一盤棋。',
  },
  opponentIsAway: {
    en: "Your opponent isn't here right now.",
    ja: '相手は今ここにいません。',
    ko: '상대가 지금 자리에 없어요.',
    zhCn: '对手现在不在。',
    zhTw: '對手現在不在。',
  },
} satisfies Record<string, OwnText>
