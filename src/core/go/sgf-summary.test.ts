import { expect, it } from 'vitest'
import { readSgfSummary, recordBoardSequence } from './sgf-summary.ts'

it('finds size, names and stones without reading the tree', () => {
  expect(readSgfSummary('(;SZ[9]PB[Ann]PW[Bo]AB[aa];B[cc](;W[gg])(;W[];B[tt]')).toEqual({
    size: 9,
    blackName: 'Ann',
    whiteName: 'Bo',
    stones: [
      { column: 2, row: 2, color: 'black' },
      { column: 6, row: 6, color: 'white' },
      { column: 19, row: 19, color: 'black' },
    ],
  })
})

it.each(['', 'no record', '(;SZ[nine])'])('takes %o for an empty board', (text) => {
  expect(readSgfSummary(text)).toEqual({ size: 19, blackName: undefined, whiteName: undefined, stones: [] })
})

it.each(['A'.repeat(1_000_000), 'A['.repeat(500_000), `${'A'.repeat(500_000)}[]`])(
  'reads long rubbish at once',
  (text) => {
    const before = process.cpuUsage()
    readSgfSummary(text)
    expect(process.cpuUsage(before).user).toBeLessThan(1_000_000)
  },
)

it('plays what it can of a record that breaks the rules', () => {
  const boards = recordBoardSequence(readSgfSummary('(;SZ[9];B[aa];W[aa];B[bb])'))
  expect(boards.map(({ length }) => length)).toEqual([0, 1, 1, 2])
})
