import type { Sayable } from '../l10n/say.ts'
import type { OwnText } from '../l10n/table.ts'
import type { StoneColor } from './stone.ts'

export type ResultWinner = StoneColor | 'draw'

const drawnResults = ['0', 'DRAW', 'JIGO']

/** Who won by a result as records write it: B+R, W+3.5, 0. */
export function parseResultWinner(result: string | undefined): ResultWinner | undefined {
  const text = result?.trim().toUpperCase() ?? ''
  if (text === 'BLACK' || text.startsWith('B+')) return 'black'
  if (text === 'WHITE' || text.startsWith('W+')) return 'white'
  return drawnResults.includes(text) || text.startsWith('DRAW') ? 'draw' : undefined
}

type NamedWin = 'xWinsByResignation' | 'xWinsOnTime' | 'xWinsByForfeit'
const namedWins: Readonly<Record<string, NamedWin>> = {
  R: 'xWinsByResignation',
  RESIGN: 'xWinsByResignation',
  T: 'xWinsOnTime',
  TIME: 'xWinsOnTime',
  F: 'xWinsByForfeit',
  FORFEIT: 'xWinsByForfeit',
}

const unknown: OwnText = {
  en: 'Result unknown',
  ja: '結果不明',
  ko: '결과를 알 수 없음',
  zhCn: '结果未知',
  zhTw: '結果未知',
}

/** A result in words, as "Black wins by 3.5"; nothing where there is none. */
export const describeResult =
  (result: string | undefined): Sayable =>
  (texts, locale) => {
    const winner = parseResultWinner(result)
    if (!winner) return result?.trim() ? unknown[locale] : ''
    if (winner === 'draw') return texts.resultDraw
    const how = result!.toUpperCase().split('+')[1]?.trim() ?? ''
    const named = namedWins[how]
    if (named) return texts[named](texts[winner])
    const margin = how === '' ? Number.NaN : Number(how)
    return margin > 0 && margin < 1000 ? texts.xWinsByX(texts[winner], `${margin}`) : texts.xWins(texts[winner])
  }
