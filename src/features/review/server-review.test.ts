import { expect, test } from 'vitest'
import { readAndReplaySgf } from '#core/go/game-replay.ts'
import { parseGameAnalysisResult } from './analysis-result.ts'
import { readServerReview } from './server-review.ts'

test('a move is judged by what it lost, and never for being the engine’s own', () => {
  const game = { ...readAndReplaySgf('(;GM[1]FF[4]SZ[9]KM[7];B[ee];W[aa];B[gc])'), winner: undefined }
  // Black's lead, after so many moves.
  const leads = [0, -4, 5, 1]
  const mistake = (
    moveNumber: number,
    color: string,
    [col, row]: readonly number[],
    ...best: (readonly number[])[]
  ) => {
    const candidates = best.map(([col, row]) => ({ col, row, pass: col === undefined, scoreLeadBlack: 0, pv: [] }))
    return { moveNumber, color, col, row, pass: false, severity: 'BLUNDER', candidates, punishLine: [] }
  }
  const pass: readonly number[] = []
  const result = parseGameAnalysisResult({
    gameRecordId: 'a',
    resultSummary: '',
    cached: false,
    winrateCurve: leads.map((scoreLeadBlack, moveNumber) => ({ moveNumber, winrateBlack: 0.5, scoreLeadBlack })),
    keyMoves: [mistake(1, 'B', [4, 4], [4, 4]), mistake(2, 'W', [0, 0], [2, 2]), mistake(3, 'B', [6, 2], pass, [2, 6])],
  })
  const { keyMoves, summary } = readServerReview(result, game)
  expect(keyMoves.map(({ moveNumber, grade }) => [moveNumber, grade])).toEqual([
    [2, 'mistake'],
    [3, 'mistake'],
  ])
  // Nobody has looked at what follows the pass.
  expect(keyMoves[1]!.candidates).toMatchObject([{ points: [{ column: 2, row: 6 }] }])
  expect(summary.black.counts).toMatchObject({ best: 1, mistake: 1 })
})
