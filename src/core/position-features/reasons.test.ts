import { expect, test } from 'vitest'
import { BoardPosition } from '#core/go/board-position.ts'
import { stones } from '#core/go/fixtures/board-picture.ts'
import { reasonsOnBoard } from './reasons.ts'

/** X black, O white; p was played, b was better. The drawing starts in the top left corner of nine lines. */
function reasonsIn(color: 'black' | 'white', drawing: string, cost = 20) {
  const rows = drawing.split('/')
  const find = (letter: string) => {
    const row = rows.findIndex((line) => line.includes(letter))
    return { row, column: rows[row]!.indexOf(letter) }
  }
  const board = new BoardPosition(9, { rules: 'chinese', stones: stones(...rows), toPlay: color })
  return reasonsOnBoard({ board, color, played: find('p'), better: find('b'), cost }).map(
    ({ code, stones, libertyCount }) => [code, stones.length, libertyCount].join(' ').trim(),
  )
}

const open = '././.'

test.each([
  ['black', 'OWN_GROUP_DIES 5', '.b.XO/XXXXO/OOOOO/./....p'],
  ['black', 'MISSED_KILL 5', '.b.OX/OOOOX/XXXXX/./....p'],
  ['white', 'SHORT_LIBERTY_GROUP 2 2', '././.....X/./.....X/...OXX/...OXOOb/...OOXXp'],
  ['white', 'BEST_ATARI 1', './p.O..X/.......b/..O..OOX/XOO.OOXO/.XXXXXXO/.XO....X'],
  ['black', 'BEST_DOUBLE_ATARI 2', `${open}/...pOO/....OXX/....OXO/..X.XOb`],
  ['white', 'BEST_RESCUES 1', '././..O...X/.XXO..p/...b/.XXO/.OOXXX/.O.O/..O'],
  ['black', 'TACTIC_LADDER 1', '././..O...X/.pXO/...b/.XXO/.OOXXX/.O.O/..O'],
  ['black', 'TACTIC_LADDER_AGAINST 1', `${open}/...X.O/.....p/....OXO/..X.XO/.....b`],
  ['black', 'TACTIC_KO 1', `${open}/....OX/...ObO/...XOX/...OX/...p`],
] as const)('a mistake of %s: %s', (color, reason, drawing) => {
  expect(reasonsIn(color, drawing)).toContain(reason)
})

test('no group has died where the mistake cost less than the group', () => {
  expect(reasonsIn('black', '.b.XO/XXXXO/OOOOO/./....p', 3)).toEqual([])
})

test('a chase along the edge is no ladder', () => {
  expect(reasonsIn('black', 'XO/pb')).toEqual([])
})
