import type { Figures } from '../../../tools/figure.ts'
import { BoardPosition } from './board-position.ts'
import { realGames } from './fixtures/records.ts'
import { readSgf } from './sgf-reader.ts'

const records = [...realGames.values()].map(readSgf)

/** Plays all games under positional superko; gives the number of moves. */
function replayAll(): number {
  let moves = 0
  for (const record of records) {
    const position = new BoardPosition(record.size, { koRule: 'positionalSuperko' })
    for (const { color, point } of record.moves) {
      if (!point) position.recordPass(color)
      else if (position.tryPlayStone(point.column, point.row, color).rejection)
        throw new Error('A real move was refused')
    }
    moves += record.moves.length
  }
  return moves
}

export const figures: Figures = {
  'go.replay': () => {
    for (let warmUp = 0; warmUp < 20; warmUp++) replayAll()
    const start = performance.now()
    let moves = 0
    while (performance.now() - start < 1000) moves += replayAll()
    return { value: (moves / (performance.now() - start)) * 1000, unit: 'moves/s' }
  },
}
