import { expect, it } from 'vitest'
import { boardGroups, groupKey, neighbourPoints } from './board-groups.ts'
import { BoardPosition } from './board-position.ts'
import { stones } from './fixtures/board-picture.ts'

it('lists groups with each of their liberties once', () => {
  const position = new BoardPosition(5, { stones: stones('.XX..', 'X.X..', 'XXXO.', '.....', 'O....') })
  const groups = boardGroups(position).map((group) => [group.color, group.stones.length, group.liberties.length])
  expect(groups).toEqual([
    ['black', 7, 7],
    ['white', 1, 3],
    ['white', 1, 2],
  ])
})

it('names a group by its top left stone', () => {
  const group = [
    { column: 4, row: 2 },
    { column: 3, row: 2 },
    { column: 5, row: 1 },
  ]
  expect(groupKey(group)).toBe('5,1')
})

it('keeps neighbours on the board', () => {
  const labels = (column: number, row: number) =>
    neighbourPoints(19, { column, row }).map((point) => `${point.column},${point.row}`)
  expect(labels(0, 0)).toEqual(['1,0', '0,1'])
  expect(labels(18, 18)).toEqual(['17,18', '18,17'])
  expect(labels(5, 5)).toEqual(['6,5', '4,5', '5,6', '5,4'])
})
