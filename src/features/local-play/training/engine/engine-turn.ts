import { clamp } from '#core/clamp.ts'
import type { EngineAnalysis, Line } from '#core/engine/analysis.ts'
import { leadFor, winRateFor } from '#core/engine/review-formulas.ts'
import type { EngineMove, SeatedEngine } from '#core/engine/seated-engine.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { TrainingLevel, TrainingStyle } from '../data/config.ts'
import type { TrainingGame } from '../data/training-game.ts'

/** The engine's strength at each level, by the visits that stand for it; the model's own at the last one. */
const levelVisits: Readonly<Record<TrainingLevel, number>> = {
  beginner: 8,
  elementary: 20,
  intermediate: 40,
  advanced: Number.POSITIVE_INFINITY,
}

export const standardStyleVisits = (level: TrainingLevel, modelVisits: number): number =>
  clamp(modelVisits, 8, levelVisits[level])

/** A style chooses among candidates, so there have to be some. */
export const styleVisits = (style: TrainingStyle, level: TrainingLevel, modelVisits: number): number =>
  style === 'sparring' ? Math.max(modelVisits, 64) : Math.max(standardStyleVisits(level, modelVisits), 16)

/** How many points a style may cost against the best move on 19 lines. */
const margins: Readonly<Record<TrainingLevel, number>> = { beginner: 4, elementary: 3, intermediate: 2, advanced: 1 }

/** So many ideas a style has to choose from. */
const ideaCount = 5

/** Who wants a close game has to know what comes of any of them. */
const allMoves = 400

/** The engine's move in the game that it is shown, as its level and style want it. */
export async function chooseAiMove(engine: SeatedEngine, game: TrainingGame): Promise<EngineMove> {
  const { config, moves, toPlay: color, board } = game
  const { boardSize, level, style } = config
  const visits = standardStyleVisits(level, engine.visits)
  if (style === 'standard') return engine.chooseMove(color, visits)

  const isSparring = style === 'sparring'
  const analysis = await engine.analyse(color, styleVisits(style, level, engine.visits), isSparring ? allMoves : 8)
  const moveNumber = moves.length + 1
  if (moveNumber >= Math.floor(boardSize ** 2 / 2) && isLost(analysis, color)) return { resign: true }
  const { moves: seen } = analysis
  const rateOf = (point?: BoardPoint) => (isSparring ? seen.find((move) => startsAt(move, point))?.winrateBlack : 0.5)
  // An analysis shows what the engine knows at its best. A weaker player chooses among what he sees himself.
  const ideas = seen.length && level !== 'advanced' ? await engine.listIdeas(color, visits, ideaCount) : undefined
  const candidates = ideas?.map((point): Line => ({ points: [point], visits, winrateBlack: rateOf(point) })) ?? seen
  const point = pickStyledMove(candidates, { style, level, moveNumber, color, board }) ?? candidates[0]?.points[0]
  return { point, resign: false }
}

const startsAt = ({ points: [first] }: Line, point: BoardPoint | undefined) =>
  first?.column === point?.column && first?.row === point?.row

const isLost = ({ winrateBlack }: EngineAnalysis, color: StoneColor) =>
  winrateBlack !== undefined && winRateFor(color, winrateBlack) < 0.02

interface Turn {
  readonly style: TrainingStyle
  readonly level: TrainingLevel
  readonly moveNumber: number
  /** The engine's. */
  readonly color: StoneColor
  readonly board: BoardPosition
}

/** A move in the wanted style; nothing where the best one is to be played. */
export function pickStyledMove(candidates: readonly Line[], turn: Turn): BoardPoint | undefined {
  const { style, moveNumber, board } = turn
  const [best] = candidates
  if (!best?.points[0] || style === 'standard') return undefined
  const usable = candidates.filter(
    ({ points, visits, winrateBlack }) => points[0] && visits >= 2 && winrateBlack !== undefined,
  )
  if (!usable.includes(best)) usable.unshift(best)
  if (style === 'sparring') return sparringMove(usable, turn)
  if (moveNumber > Math.floor(board.size ** 2 / 2)) return undefined
  return styledMove(usable, turn)
}

/** Stays a little ahead, so that the game remains one. */
function sparringMove(usable: readonly Line[], { color }: Turn): BoardPoint | undefined {
  const rateOf = ({ winrateBlack }: Line) => (winrateBlack === undefined ? 0 : winRateFor(color, winrateBlack))
  if (rateOf(usable[0]!) < 0.55) return undefined
  const ahead = usable.filter((move) => rateOf(move) >= 0.55)
  const close = ahead.filter((move) => rateOf(move) <= 0.65)
  const chosen = close.length
    ? close.reduce((most, move) => (move.visits > most.visits ? move : most))
    : ahead.reduce((least, move) => (rateOf(move) < rateOf(least) ? move : least))
  return chosen.points[0]
}

function styledMove(usable: readonly Line[], turn: Turn): BoardPoint | undefined {
  const { style, level, color, board } = turn
  const { size } = board
  const best = usable[0]!
  const margin = margins[level] * (size < 13 ? 0.4 : size < 19 ? 0.6 : 1)
  const isGood = ({ scoreLeadBlack: lead, winrateBlack: rate }: Line) => {
    if (best.scoreLeadBlack !== undefined) {
      return lead !== undefined && leadFor(color, best.scoreLeadBlack) - leadFor(color, lead) <= margin
    }
    if (best.winrateBlack === undefined || rate === undefined) return false
    return winRateFor(color, best.winrateBlack) - winRateFor(color, rate) <= 0.05
  }
  const theirs = board.listPlacedStones().filter((stone) => stone.color === opponentOf(color))
  const scoreOf = ({ points }: Line): number => {
    const { column, row } = points[0]!
    const fromEdge = Math.min(column, row, size - 1 - column, size - 1 - row)
    if (style === 'center') return Math.min(fromEdge, Math.floor(size / 2))
    if (style === 'territory') return fromEdge < 2 ? 0 : fromEdge === 2 ? 3 : fromEdge === 3 ? 2 : 1
    return -Math.min(
      size,
      ...theirs.map((stone) => Math.max(Math.abs(stone.column - column), Math.abs(stone.row - row))),
    )
  }
  const [chosen] = usable.filter(isGood).sort((a, b) => scoreOf(b) - scoreOf(a) || b.visits - a.visits)
  return chosen?.points[0]
}
