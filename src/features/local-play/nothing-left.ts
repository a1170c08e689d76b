import type { StoneColor } from '#core/go/stone.ts'
import type { OwnText } from '#core/l10n/table.ts'

/** Why the count gives a player nothing but the komi; undefined for who has kept something. */
export function nothingLeft(player: StoneColor, points: number | undefined, komi: number): OwnText | undefined {
  if (points === undefined || points > (player === 'white' ? komi : 0)) return undefined
  return player === 'black' ? texts.allIsWhite : texts.allIsBlack
}

const texts = {
  allIsWhite: {
    en: 'None of your stones could stay alive, so the whole board counts for White.',
    ja: '生き残った石がないので、碁盤全体が白の地になります。',
    ko: '살아남은 돌이 없어서 바둑판 전체가 백집이 됐어요.',
    zhCn: '你的棋子都没能活下来，所以整个棋盘都算白棋的。',
    zhTw: '你的棋子都沒能活下來，所以整個棋盤都算白棋的。',
  },
  allIsBlack: {
    en: 'None of your stones could stay alive, so the whole board counts for Black.',
    ja: '生き残った石がないので、碁盤全体が黒の地になります。',
    ko: '살아남은 돌이 없어서 바둑판 전체가 흑집이 됐어요.',
    zhCn: '你的棋子都没能活下来，所以整个棋盘都算黑棋的。',
    zhTw: '你的棋子都沒能活下來，所以整個棋盤都算黑棋的。',
  },
} satisfies Record<string, OwnText>
