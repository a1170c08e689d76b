import { BoardPosition } from './board-position.ts'
import type { Move } from './stone.ts'

export interface SgfSummary {
  readonly size: number
  readonly blackName?: string
  readonly whiteName?: string
  /** Every stone played, variations included, in the order of the text; one may lie outside the board. */
  readonly stones: readonly Move[]
}

/** Size, names and stones of any text, for a small picture or a list; what is no SGF gives an empty board. */
export function readSgfSummary(sgf: string): SgfSummary {
  let size = 19
  const names: { B?: string; W?: string } = {}
  const stones: Move[] = []
  // Nothing behind the last bracket can match, and would be searched again from each of its letters.
  const known = sgf.slice(0, sgf.lastIndexOf(']') + 1)
  for (const [, name, value = ''] of known.matchAll(/(?<![A-Z])([A-Z]+)\[([^\]]*)\]/g)) {
    if (name === 'SZ') size = /^\s*[+-]?\d+\s*$/.test(value) ? Number(value) : 19
    else if (name === 'PB') names.B = value
    else if (name === 'PW') names.W = value
    else if ((name === 'B' || name === 'W') && /^[a-z]{2}/.test(value)) {
      const [column, row] = [value.charCodeAt(0) - 97, value.charCodeAt(1) - 97] as const
      stones.push({ column, row, color: name === 'B' ? 'black' : 'white' })
    }
  }
  return { size, blackName: names.B, whiteName: names.W, stones }
}

/** The boards to leaf through, the empty one first. A move that the rules refuse changes nothing. */
export function recordBoardSequence({ size, stones }: Pick<SgfSummary, 'size' | 'stones'>): readonly Move[][] {
  const position = new BoardPosition(size)
  return [
    [],
    ...stones.map(({ column, row, color }) => {
      position.tryPlayStone(column, row, color)
      return position.listPlacedStones()
    }),
  ]
}
