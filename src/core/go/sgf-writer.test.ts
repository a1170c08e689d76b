import { describe, expect, it } from 'vitest'
import { en } from '../l10n/messages/en.ts'
import { realGames } from './fixtures/records.ts'
import { readAndReplaySgf } from './game-replay.ts'
import { readSgf } from './sgf-reader.ts'
import { writeMistakeProblemSgf, writeReviewSgf } from './sgf-writer.ts'

const at = (column: number, row: number) => ({ column, row })

describe('the problem made of a mistake', () => {
  const problem = {
    stones: [
      { column: 3, row: 3, color: 'white' },
      { column: 2, row: 3, color: 'black' },
    ],
    size: 9,
    rules: 'ing',
    mistake: {
      color: 'black',
      point: at(6, 6),
      candidates: [
        { points: [at(0, 1), undefined, at(8, 8)] },
        { points: [at(4, 4)] },
        { points: [at(5, 5)] },
        { points: [at(6, 6)] },
      ],
    },
    comments: { root: 'a]b\\c\r\nd', firstLine: 'best', badMove: 'played' },
  } as const

  it('holds three lines and the bad move', () => {
    expect(writeMistakeProblemSgf(problem)).toEqual({
      sgf:
        '(;GM[1]FF[4]CA[UTF-8]AP[Kaloran]SZ[9]RU[stone-scoring]AB[cd]AW[dd]PL[B]C[a\\]b\\\\c d]' +
        '(;B[ab]C[best];W[];B[ii])(;B[ee])(;B[ff])(;B[gg]BM[1]C[played]))',
      focusRegion: { top: 0, left: 0, bottom: 8, right: 8 },
    })
  })

  it.each([
    ['a recommended move', at(4, 4), false],
    ['a pass', undefined, true],
  ])('marks %s as bad: %s', (_, point, marked) => {
    const { candidates } = problem.mistake
    const mistake = { color: 'black', candidates, ...(point && { point }) } as const
    expect(writeMistakeProblemSgf({ ...problem, mistake }).sgf.includes('BM[1]')).toBe(marked)
  })
})

describe('the annotated review', () => {
  it('puts the lines beside the moves that they replace', () => {
    const game = readAndReplaySgf('(;SZ[9]KM[8]PB[ ]PW[ Bo ]AB[ee]PL[W];W[aa];B[bb];W[cc];B[])')
    const keyMoves = [
      {
        moveNumber: 2,
        winrateLoss: 0.1234,
        candidates: [{ points: [at(3, 3), at(3, 4)] }, { points: [at(3, 3)] }, { points: [at(0, 8)] }],
      },
      { moveNumber: 3, candidates: [] },
      { moveNumber: 4, candidates: [{ points: [undefined] }] },
    ]
    expect(writeReviewSgf(keyMoves, en, game.record)).toBe(
      '(;GM[1]FF[4]CA[UTF-8]AP[Kaloran:review]SZ[9]RU[chinese]KM[8.0]PW[Bo]AB[ee]PL[W];W[aa]' +
        '(;B[bb]C[Move 2 · Winrate loss 12.3% · Recommended move D6];W[cc]C[Move 3]' +
        '(;B[]C[Move 4 · Pass])(;B[]C[AI line]))' +
        '(;B[dd]C[AI line];W[de])(;B[ai]C[AI line]))',
    )
  })

  it('reads back as the same game', () => {
    const handicapGame = '(;SZ[9]KM[0.25]HA[2]AB[cc][gg];W[ee];B[ec])'
    for (const text of [...realGames.values(), handicapGame]) {
      const game = readAndReplaySgf(text)
      const keyMoves = [5, 6, 100].map((moveNumber) => ({ moveNumber, candidates: [{ points: [at(0, 0)] }] }))
      const { sourceDigest, ...written } = readSgf(writeReviewSgf(keyMoves, en, game.record))
      expect(game.record).toEqual({ ...written, sourceDigest: game.record.sourceDigest })
      expect(sourceDigest).not.toBe(game.record.sourceDigest)
    }
  })
})
