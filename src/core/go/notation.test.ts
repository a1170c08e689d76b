import { describe, expect, it } from 'vitest'
import { formatPointLabel, parseBoardText, parsePointLabel } from './notation.ts'

describe('point labels', () => {
  it.each([9, 13, 19])('read back what was written on %i lines', (size) => {
    for (let column = 0; column < size; column++) {
      for (let row = 0; row < size; row++) {
        expect(parsePointLabel(size, formatPointLabel(size, column, row))).toEqual({ column, row })
      }
    }
  })

  it('leave out the letter I and count rows from the bottom', () => {
    expect([formatPointLabel(19, 0, 0), formatPointLabel(19, 8, 18)]).toEqual(['A19', 'J1'])
    expect(parsePointLabel(19, ' q16 ')).toEqual({ column: 15, row: 3 })
  })

  it.each([undefined, null, '', 'PASS', 'D', 'I5', 'A0', 'A20', 'A1.5', '5A', 7])('refuse %o', (label) => {
    expect(parsePointLabel(19, label)).toBeUndefined()
  })

  it('exist only on the board, and up to its 19th column', () => {
    expect(() => formatPointLabel(9, 9, 0)).toThrowError('out of bounds')
    expect(() => formatPointLabel(9, 0, -1)).toThrowError('out of bounds')
    expect(() => formatPointLabel(21, 19, 0)).toThrowError('unsupported column')
  })
})

it('reads a board written as text, or nothing when its length is wrong', () => {
  expect(parseBoardText(2, 'B.?w')).toEqual([
    { column: 0, row: 0, color: 'black' },
    { column: 1, row: 1, color: 'white' },
  ])
  expect(parseBoardText(9, 'B'.repeat(80))).toBeUndefined()
})
