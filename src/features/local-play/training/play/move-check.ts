import type { EngineAnalysis } from '#core/engine/analysis.ts'
import { leadFor, winRateFor } from '#core/engine/review-formulas.ts'
import type { SeatedEngine } from '#core/engine/seated-engine.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { type BoardPoint, isSamePlace, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { suddenDeathLimit, warningLimit } from '../data/config.ts'
import type { TrainingGame } from '../data/training-game.ts'

/** A move that lost too much. */
export interface MistakeReport {
  readonly moveNumber: number
  readonly pointsLost?: number | undefined
  readonly winRateLoss?: number | undefined
  /** What would have been better. */
  readonly better?: BoardPoint | undefined
}

type Losses = Pick<MistakeReport, 'pointsLost' | 'winRateLoss'>

/** How much must be lost for the player to hear of it; nothing while nobody watches. */
export function mistakeRule({ config, practice }: TrainingGame): ((losses: Losses) => boolean) | undefined {
  const { mistakeMode, boardSize } = config
  if (practice || mistakeMode === 0) return undefined
  const limit = suddenDeathLimit(mistakeMode, boardSize) || warningLimit(boardSize)
  const isWarning = mistakeMode === 1
  return ({ pointsLost, winRateLoss = 0 }) =>
    pointsLost === undefined ? isWarning && winRateLoss >= 0.1 : pointsLost >= limit
}

/** Points are harder to tell than who wins: a game is watched more closely than it is reviewed. */
export const watchingVisits = ({ quickVisits }: SeatedEngine) => 2 * quickVisits

/** A quick look may be off by five points, and by half of what it sees: so many are lost at the least. */
const surelyLost = (points: number) => Math.min(points - 5, points / 2)
/** So much thought goes into telling a mistake from such an error. */
const confirmingVisits = 400

interface Check {
  readonly isMistake: (losses: Losses) => boolean
  /** What the engine thought before the move, when it has thought of it already. */
  readonly before?: EngineAnalysis | undefined
  /** It may be a mistake; now comes the closer look. */
  readonly onDoubt: () => void
}

/** Judges the last move of a game: quickly at first, and closely when it seems to be a mistake. */
export async function evaluateTrainingMove(
  table: EngineTable,
  { record }: Pick<TrainingGame, 'record'>,
  { isMistake, before: known, onDoubt }: Check,
): Promise<MistakeReport | false | undefined> {
  const { moves } = record
  const { color, point } = moves.at(-1)!
  const lookBefore = (visits?: number) =>
    table.ask({ ...record, moves: moves.slice(0, -1) }, (engine) =>
      engine.analyse(color, visits ?? watchingVisits(engine)),
    )
  const lookAfter = (visits?: number) =>
    table.ask(record, (engine) => engine.analyse(opponentOf(color), visits ?? watchingVisits(engine)))

  const before = known ?? (await lookBefore())
  const after = before && (await lookAfter())
  if (!after) return undefined
  const seen = lossesOf(color, before, after)
  if (!isMistake(seen)) return false
  const [idea] = before.moves[0]?.points ?? []
  const isPlain = seen.pointsLost !== undefined && isMistake({ pointsLost: surelyLost(seen.pointsLost) })
  if (isPlain && !isSamePlace(idea, point)) return { ...seen, moveNumber: moves.length, better: idea }
  onDoubt()
  const closeBefore = await lookBefore(confirmingVisits)
  if (!closeBefore) return undefined
  const better = closeBefore.moves[0]?.points[0] ?? idea
  // Whoever plays as the engine would can't be told of anything better.
  if (better && isSamePlace(better, point)) return false
  const closeAfter = await lookAfter(confirmingVisits)
  if (!closeAfter) return undefined
  const losses = lossesOf(color, closeBefore, closeAfter)
  return isMistake(losses) && { ...losses, moveNumber: moves.length, better }
}

const lossesOf = (color: StoneColor, before: EngineAnalysis, after: EngineAnalysis): Losses => ({
  pointsLost: drop(before.scoreLeadBlack, after.scoreLeadBlack, (lead) => leadFor(color, lead)),
  winRateLoss: drop(before.winrateBlack, after.winrateBlack, (rate) => winRateFor(color, rate)),
})

function drop(before: number | undefined, after: number | undefined, view: (value: number) => number) {
  return before === undefined || after === undefined ? undefined : Math.max(view(before) - view(after), 0)
}
