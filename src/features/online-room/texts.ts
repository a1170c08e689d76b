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
  marksChanged: {
    en: 'Your opponent changed the dead stones. Check the score again.',
    ja: '相手が死石を変更しました。結果をもう一度確認してください。',
    ko: '상대가 사석을 바꿨습니다. 결과를 다시 확인하세요.',
    zhCn: '对手更改了死子，请重新确认结果。',
    zhTw: '對手更改了死子，請重新確認結果。',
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
  speakSlower: {
    en: 'You speak too fast. Wait a moment.',
    ja: 'メッセージの間隔が短すぎます。少しお待ちください。',
    ko: '메시지를 너무 빨리 보내고 있어요. 잠시만 기다려 주세요.',
    zhCn: '说得太快了，请稍等一下。',
    zhTw: '說得太快了，請稍等一下。',
  },
  enoughSaid: {
    en: 'You have said enough in this game.',
    ja: 'この対局ではこれ以上メッセージを送れません。',
    ko: '이 대국에서는 더 보낼 수 없어요.',
    zhCn: '这盘棋里你已经说得够多了。',
    zhTw: '這盤棋裡你已經說得夠多了。',
  },
} satisfies Record<string, OwnText>
