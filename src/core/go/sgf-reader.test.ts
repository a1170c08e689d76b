import { describe, expect, it } from 'vitest'
import { readSgf } from './sgf-reader.ts'

describe('what a record says', () => {
  it('takes the defaults for what is missing', () => {
    const record = readSgf('(;GM[1]FF[4]SZ[9];B[ee];W[])')
    expect(record).toMatchObject({ size: 9, rules: 'chinese', komi: 7.5, handicap: 0, firstPlayer: 'black' })
    expect(record.moves).toEqual([{ color: 'black', point: { column: 4, row: 4 } }, { color: 'white' }])
    expect(record.sourceDigest).toMatch(/^[0-9a-f]{64}$/)
  })

  it('expands rectangles of setup stones by row', () => {
    const { firstStones } = readSgf('(;SZ[9]AW[ii]AB[bb:aa])')
    expect(firstStones.map(({ column, row, color }) => `${color[0]}${column}${row}`)).toEqual([
      'b00',
      'b10',
      'b01',
      'b11',
      'w88',
    ])
  })

  it('follows the first variation only, and joins the values of a repeated property', () => {
    const record = readSgf('(;AB[aa]SZ[13]AB[cc]HA[2]\n(;W[dd] ;B[ee](;W[ff])(;W[gg]))(;B[hh]))')
    expect(record.firstPlayer).toBe('white')
    expect(record.firstStones).toHaveLength(2)
    expect(record.moves.map((move) => move.point?.column)).toEqual([3, 4, 5])
  })

  it.each([
    ['BR[ 5D ]', '5d'],
    ['BR[30 kyu]PB[7k]', '7k'],
    ['PB[k3]', undefined],
    ['BR[123k]', undefined],
  ])('finds a rank in %s: %s', (properties, rank) => {
    expect(readSgf(`(;${properties})`).blackRank).toBe(rank)
  })

  it('reads escapes and line breaks', () => {
    expect(readSgf('(;PB[a\\]b\\\\]PW[one \\\r\nline]RE[two\r\nlines\rmore])')).toMatchObject({
      blackPlayer: 'a]b\\',
      whitePlayer: 'one line',
      result: 'two\nlines\nmore',
    })
  })
})

describe('what is refused', () => {
  const deep = (depth: number) => `${'(;'.repeat(depth)}${')'.repeat(depth)}`

  it.each([
    ['', 'malformedSgf', 'SGF is empty'],
    ['no record', 'malformedSgf', 'Expected ('],
    ['()', 'malformedSgf', 'Game tree must contain a node'],
    ['(;SZ[9]', 'malformedSgf', 'Expected )'],
    ['(;SZ[9];b[aa])', 'malformedSgf', 'Expected )'],
    ['(;SZ[9])(;SZ[9])', 'malformedSgf', 'Only one SGF game tree is allowed'],
    ['(;SZ)', 'malformedSgf', 'Property SZ has no value'],
    ['(;C[cut', 'malformedSgf', 'Unclosed property value'],
    ['(;C[cut\\', 'malformedSgf', 'Unclosed property value'],
    ['(;GM[2])', 'unsupportedGame', ''],
    ['(;FF[3])', 'unsupportedFileFormat', ''],
    ['(;RU[go])', 'unsupportedRules', ''],
    ['(;AE[aa])', 'unsupportedSetupEdit', ''],
    ['(;;AB[aa])', 'unsupportedSetupEdit', ''],
    ['(;AB[aaa])', 'unsupportedSetupEdit', 'Unsupported setup point aaa'],
    ['(;SZ[x])', 'malformedSgf', 'Invalid board size x'],
    ['(;SZ[10])', 'malformedSgf', 'Unsupported board size 10'],
    ['(;KM[0x7])', 'malformedSgf', 'Invalid komi 0x7'],
    ['(;AB[aa:bb]AW[bb])', 'malformedSgf', 'Duplicate or conflicting setup stone'],
    ['(;HA[2]AB[dd])', 'malformedSgf', 'HA must match the number of AB stones'],
    ['(;HA[-1])', 'malformedSgf', 'Invalid handicap -1'],
    ['(;PL[])', 'malformedSgf', 'Invalid PL '],
    ['(;B[aa]W[bb])', 'malformedSgf', 'Node has both B and W'],
    ['(;W[aa][bb])', 'malformedSgf', 'W must have exactly one value'],
    ['(;B[tt])', 'illegalMove', 'Coordinate tt is outside 19'],
    ['(;B[a])', 'illegalMove', 'Invalid SGF coordinate "a"'],
  ])('%s', (text, kind, message) => {
    expect(() => readSgf(text)).toThrowError(expect.objectContaining({ kind, message }))
  })

  it.each([
    ['a text without end', '(;C['.padEnd(3_000_000, 'x'), 'SGF is too large'],
    ['a value without end', '(;C['.padEnd(2_000_000, 'x'), 'Property value too large'],
    ['escapes without end', '(;C['.padEnd(2_000_000, '\\'), 'Property value too large'],
    ['joined lines without end', '(;C['.padEnd(2_000_000, '\\\n'), 'Unclosed property value'],
    ['brackets without end', '(;'.repeat(1_000_000), 'SGF is too deep'],
    ['one level too many', deep(257), 'SGF is too deep'],
    ['nodes without end', `(${';'.repeat(2_000_000)}`, 'Too many SGF nodes'],
    ['values without end', `(;C${'[]'.repeat(1_000_000)}`, 'Too many property values'],
    ['moves without end', `(${';B[aa]'.repeat(1001)})`, 'Main line exceeds 1000 moves'],
  ])('%s, at once', (_, text, message) => {
    const before = process.cpuUsage()
    expect(() => readSgf(text)).toThrowError(expect.objectContaining({ kind: 'malformedSgf', message }))
    // Time on the processor, in microseconds: a busy machine measures the same.
    expect(process.cpuUsage(before).user).toBeLessThan(2_000_000)
  })

  it('but not a tree at the limit', () => {
    expect(readSgf(deep(256)).moves).toEqual([])
  })
})
