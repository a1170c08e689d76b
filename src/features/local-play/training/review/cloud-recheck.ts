import { gradeOf, isMistake, type JudgedMove, lossOf } from '#core/engine/judged-move.ts'
import type { KeyMoveDetail } from '#core/engine/key-move.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { sgfColorLetter, sgfMoveNode, sgfPointLetters } from '#core/go/sgf-text.ts'
import type { JsonMap } from '#core/json.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { ExplainedMistake, GameRecheck, MoveAssessment } from '#features/review/analysis-result.ts'
import { lineOf, pointOf } from '#features/review/server-review.ts'
import type { TrainingAnalysis } from '../data/analysis.ts'
import { recordOf } from '../data/config.ts'
import type { TrainingGameEnd, TrainingReviewInput } from '../data/training-game.ts'

const upload = gql`mutation updateGameRecord($id: ID!, $input: GameRecordUpdateInput!) {
  updateGameRecord(id: $id, input: $input) { id }
}`.changes('game-records')

/** Gives the game's id as a record of the player. */
export async function uploadGame(api: ApiClient, input: TrainingReviewInput, playerName: string): Promise<string> {
  const variables = { id: input.id, input: buildGameRecordInput(input, playerName) }
  await runGraphQlRequest(api, upload, { variables, parse: () => undefined })
  return input.id
}

export function buildGameRecordInput(input: TrainingReviewInput, playerName: string): JsonMap {
  const { config, human } = input
  const [blackLabel, whiteLabel] = human === 'black' ? [playerName, 'AI'] : ['AI', playerName]
  return {
    boardSize: config.boardSize,
    rules: gameRulesWireName(config.rules),
    komi: recordOf(config, []).komi,
    blackLabel,
    whiteLabel,
    playedAt: new Date().toISOString(),
    sgf: writeTrainingSgf(input),
    metadata: {
      origin: 'LOCAL_AI',
      playerColor: sgfColorLetter(human),
      aiLevel: config.level,
      aiStyle: config.style,
    },
  }
}

/** "B+R", "W+3.5", or a dash where nobody won. */
export function gameResultText({ winner, endedBy, black, white }: TrainingGameEnd): string {
  if (!winner) return '—'
  const letter = sgfColorLetter(winner)
  if (endedBy === 'resign') return `${letter}+R`
  const isCounted = endedBy === 'score' && black !== undefined && white !== undefined
  return isCounted ? `${letter}+${Math.abs(black - white).toFixed(1)}` : `${letter}+`
}

export function writeTrainingSgf({ config, moves, end }: TrainingReviewInput): string {
  const { size, rules, komi, firstStones: stones } = recordOf(config, moves)
  const name = gameRulesWireName(rules)
  const result = gameResultText(end)
  return [
    `(;GM[1]FF[4]CA[UTF-8]SZ[${size}]KM[${komi.toFixed(1)}]RU[${name[0]!.toUpperCase()}${name.slice(1)}]`,
    result === '—' ? '' : `RE[${result}]`,
    stones.length ? `HA[${stones.length}]` : '',
    ...stones.map((point) => `AB[${sgfPointLetters(point)}]`),
    ...moves.map(sgfMoveNode),
    ')',
  ].join('')
}

/** What the server says of win rates and losses takes the place of what the device has thought. */
export function applyCloudAssessments(
  analysis: TrainingAnalysis,
  recheck: GameRecheck,
  boardSize: number,
): TrainingAnalysis {
  const assessments = byMoveNumber(recheck.assessments)
  const mistakes = byMoveNumber(recheck.mistakes)
  const winRates = [...analysis.winRates]
  const moves = analysis.moves.map((move) => {
    const assessment = assessments.get(move.moveNumber)
    const assessed = assess(withLines(move, mistakes.get(move.moveNumber)), assessment, boardSize)
    if (assessment && assessed.rechecked) {
      winRates[move.moveNumber] = assessed.after.winrateBlack!
      if (move.moveNumber === 1) winRates[0] = assessed.before.winrateBlack!
    }
    return assessed
  })
  return { winRates, moves, settled: true, byServer: true }
}

function assess(move: JudgedMove, assessment: MoveAssessment | undefined, boardSize: number): JudgedMove {
  if (!assessment) return move
  const { before, after, evidenceStatus } = assessment
  const { winrateLoss, scoreLoss } = lossOf(move, assessment)
  const seen: JudgedMove = {
    ...move,
    before: {
      winrateBlack: before?.winrateBlack ?? move.before.winrateBlack,
      scoreLeadBlack: before?.scoreLeadBlack ?? move.before.scoreLeadBlack,
    },
    after: {
      winrateBlack: after?.winrateBlack ?? move.after.winrateBlack,
      scoreLeadBlack: after?.scoreLeadBlack ?? move.after.scoreLeadBlack,
    },
  }
  if (evidenceStatus !== 'valid') return seen
  return { ...seen, winrateLoss, scoreLoss, rechecked: true, grade: gradeOf(boardSize, winrateLoss, scoreLoss) }
}

function withLines(move: JudgedMove, mistake: ExplainedMistake | undefined): JudgedMove {
  if (!mistake) return move
  const { candidates, punishLine } = mistake
  return {
    ...move,
    ...(punishLine.length > 0 && { punishment: punishLine.map(pointOf) }),
    ...(candidates.length > 0 && { candidates: candidates.slice(0, 1).map(lineOf) }),
  }
}

/** What the server has seen around the mistakes, by their move numbers. */
export function applyCloudKeyMoves({ moves }: TrainingAnalysis, { mistakes }: GameRecheck): Map<number, KeyMoveDetail> {
  const details = new Map<number, KeyMoveDetail>()
  for (const [number, { detail }] of byMoveNumber(mistakes)) {
    const move = moves[number - 1]
    if (detail && move && isMistake(move)) details.set(number, detail)
  }
  return details
}

const byMoveNumber = <T extends { readonly moveNumber?: number | undefined }>(all: readonly T[]) =>
  new Map(all.flatMap((each) => (each.moveNumber === undefined ? [] : [[each.moveNumber, each]])))
