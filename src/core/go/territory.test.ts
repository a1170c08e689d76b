import { expect, it } from 'vitest'
import type { Move } from './stone.ts'
import { estimateTerritory } from './territory.ts'

const column = (at: number, color: Move['color']): Move[] =>
  Array.from({ length: 9 }, (_, row) => ({ column: at, row, color }))

it('gives regions to whom their stones belong', () => {
  const stones = [...column(2, 'black'), ...column(6, 'white')]
  const owned = (territory: readonly Move[], color: string) => territory.filter((point) => point.color === color).length
  const plain = estimateTerritory(9, stones)
  expect([owned(plain, 'black'), owned(plain, 'white')]).toEqual([18, 18])
  // The middle lies between both; the column halfway is nobody's.
  const wide = estimateTerritory(9, stones, { withInfluence: true })
  expect([owned(wide, 'black'), owned(wide, 'white')]).toEqual([27, 27])
  const captive: Move = { column: 0, row: 4, color: 'white' }
  expect(owned(estimateTerritory(9, [...stones, captive]), 'black')).toBe(0)
  expect(owned(estimateTerritory(9, [...stones, captive], { dead: [captive] }), 'black')).toBe(18)
})

it('is felt three steps far on a small board and four on a large one', () => {
  const lone = (size: number) => {
    const middle = (size - 1) / 2
    const territory = estimateTerritory(
      size,
      [
        { column: middle, row: middle, color: 'black' },
        { column: 0, row: 0, color: 'white' },
      ],
      { withInfluence: true },
    )
    return territory.filter(({ column, color }) => column === middle && color === 'black').length
  }
  // The farthest point feels too little to belong to anybody.
  expect([lone(9), lone(13)]).toEqual([4, 6])
})
