import { expect, test } from 'vitest'
import type { EngineAnalysis } from '#core/engine/analysis.ts'
import { readAndReplaySgf } from '#core/go/game-replay.ts'
import type { JsonMap } from '#core/json.ts'
import { reviewQuickly } from '../../../server/analysis/quick.ts'
import { locateMistakes, reviewGame } from '../../../server/analysis/review.ts'
import { acceptsAnalysis } from './accept-review.ts'
import { parseGameAnalysisResult } from './analysis-result.ts'

const sgf = '(;GM[1]FF[4]SZ[9]KM[7.5]RU[Chinese];B[ee];W[];B[aa];W[cc])'
const game = readAndReplaySgf(sgf)

/** Black's lead after each move; the third one is a mistake on any look. */
const leads = [1, 1, 1.5, -4, -4]
const look = async (position: number): Promise<EngineAnalysis> => ({
  visits: 200,
  winrateBlack: 0.5 + leads[position]! / 20,
  scoreLeadBlack: leads[position],
  moves: [{ points: [{ column: 6, row: 6 }], visits: 90, scoreLeadBlack: leads[position] }],
})

const digest = 'a'.repeat(64)
const fingerprint = { engineName: 'An engine', modelSha256: digest, configSha256: digest, binarySha256: digest }

const analysed = async (review: typeof reviewGame | typeof reviewQuickly = reviewGame): Promise<JsonMap> => ({
  ...(await review(game, look, async () => {})),
  gameRecordId: 'game',
  cached: false,
  engineFingerprint: fingerprint,
})

test.each([reviewGame, locateMistakes, reviewQuickly])('what the server says of a game is accepted', async (review) => {
  const result = parseGameAnalysisResult(await analysed(review))
  expect(acceptsAnalysis(result, game)).toBe(true)
  expect(result.keyMoves).toMatchObject([{ moveNumber: 3, severity: 'blunder', scoreLoss: 5.5 }])
})

test('of a long game the server may judge only the moves around which it turned', async () => {
  const places = Array.from({ length: 150 }, (_, n) => String.fromCharCode(97 + (n % 19), 97 + 2 * Math.floor(n / 19)))
  const long = readAndReplaySgf(`(;SZ[19]KM[7.5]${places.map((at, n) => `;${n % 2 ? 'W' : 'B'}[${at}]`).join('')})`)
  let looks = 0
  const lookAt = async (position: number, visits: number): Promise<EngineAnalysis> => {
    looks++
    return { visits, winrateBlack: position < 77 ? 0.7 : 0.4, scoreLeadBlack: position < 77 ? 3 : -3, moves: [] }
  }
  const found = await locateMistakes(long, lookAt, async () => {})
  const result = parseGameAnalysisResult({
    ...found,
    gameRecordId: 'game',
    cached: false,
    engineFingerprint: fingerprint,
  })
  expect(acceptsAnalysis(result, long)).toBe(true)
  expect(result.review?.coverage?.state).toBe('partial')
  expect(result.keyMoves).toMatchObject([{ moveNumber: 77, severity: 'blunder' }])
  expect(looks).toBeLessThan(40)
})

type Change = (json: Record<string, unknown>, moves: Record<string, unknown>[]) => void

test.each<[string, Change]>([
  ['of another text', (json) => Object.assign(json, { sourceHash: digest })],
  ['of an unknown engine', (json) => Object.assign(json, { engineFingerprint: { ...fingerprint, modelSha256: '' } })],
  ['of another revision', (json) => Object.assign(json, { specRevision: 'r2' })],
  ['with a move twice', (_, moves) => moves.push(moves[0]!)],
  ['without one of its moves', (_, moves) => moves.pop()],
  ['with a loss that does not follow', (_, moves) => Object.assign(moves[2]!, { scoreLoss: 9 })],
  ['with a milder verdict', (_, moves) => Object.assign(moves[2]!, { severity: 'MISTAKE' })],
  [
    'of a hasty look',
    (_, moves) => Object.assign(moves[2]!, { after: { ...(moves[2]!.after as object), visits: 150 } }),
  ],
  ['of another position', (_, moves) => Object.assign(moves[1]!, { afterPositionHash: digest })],
  ['without its key moves', (json) => Object.assign(json, { keyMoves: [] })],
])('an analysis %s is refused', async (_, change) => {
  const json = structuredClone(await analysed()) as Record<string, unknown>
  change(json, json.moveAssessments as Record<string, unknown>[])
  expect(acceptsAnalysis(parseGameAnalysisResult(json), game)).toBe(false)
})

test('an analysis of the same moves with another komi is refused', async () => {
  const other = readAndReplaySgf(sgf.replace('KM[7.5]', 'KM[6.5]'))
  const result = parseGameAnalysisResult(await analysed())
  expect(acceptsAnalysis({ ...result, sourceHash: other.record.sourceDigest }, other)).toBe(false)
})

test('the reasons of a mistake are read, without those that this version does not know', async () => {
  const json = await analysed()
  const stones = [{ row: 3, col: 2 }, { row: 4 }]
  const keyPoints = [
    { code: 'SHORT_LIBERTY_GROUP', exposure: 'OBSERVE', evidence: 'RULE', stones, count: 2 },
    { code: 'OWN_GROUP_DIES', exposure: 'REVEAL', evidence: 'SEARCH', stones, count: 7 },
    { code: 'OWN_GROUP_DIES', exposure: 'REVEAL', evidence: 'HEARSAY', stones },
    { code: 'OWN_GROUP_DIES', exposure: 'WHISPER', evidence: 'RULE', stones },
  ]
  const keyMoves = (json.keyMoves as JsonMap[]).map((move) => ({ ...move, keyPoints }))
  const [move] = parseGameAnalysisResult({ ...json, keyMoves }).keyMoves
  const group = [{ column: 2, row: 3 }]
  expect(move?.keyPoints).toEqual([
    { code: 'SHORT_LIBERTY_GROUP', exposure: 'OBSERVE', stones: group, libertyCount: 2 },
    { code: 'OWN_GROUP_DIES', exposure: 'REVEAL', stones: group, stoneCount: 7 },
  ])
})
