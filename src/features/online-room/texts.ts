import type { OwnText } from '#core/l10n/table.ts'

export const roomTexts = {
  opponentPassed: {
    en: 'Opponent passed',
    ja: '相手がパスしました',
    ko: '상대가 패스했습니다',
    zhCn: '对手停一手',
    zhTw: '對手停一手',
  },
  noSuchRoom: {
    en: "This game doesn't exist.",
    ja: 'この対局は存在しません。',
    ko: '존재하지 않는 대국입니다.',
    zhCn: '没有这盘棋。',
    zhTw: '沒有這盤棋。',
  },
  roomOfOthers: {
    en: 'Other people play this game.',
    ja: 'この対局はほかの人のものです。',
    ko: '다른 사람들의 대국입니다.',
    zhCn: '这是别人的对局。',
    zhTw: '這是別人的對局。',
  },
  seatIsTaken: {
    en: 'Somebody else has taken the seat.',
    ja: '席はすでに埋まっています。',
    ko: '다른 사람이 이미 자리에 앉았습니다.',
    zhCn: '座位已经有人了。',
    zhTw: '座位已經有人了。',
  },
  stillSending: {
    en: 'Still sending your move…',
    ja: '着手を送信しています…',
    ko: '착수를 보내는 중입니다…',
    zhCn: '正在发送你这一手…',
    zhTw: '正在傳送你這一手…',
  },
  takeBackUnsent: {
    en: 'Take it back',
    ja: '取り消す',
    ko: '취소',
    zhCn: '撤回',
    zhTw: '撤回',
  },
} satisfies Record<string, OwnText>
