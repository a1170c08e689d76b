import { expect, it } from 'vitest'
import { readSgfSummary } from './sgf-summary.ts'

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
