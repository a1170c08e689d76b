import type { RecordMove } from '../go/game-record.ts'
import { type BoardPoint, isSamePlace, type StoneColor } from '../go/stone.ts'
import type { EngineAnalysis, Line, Outlook } from './analysis.ts'
import type { Fates } from './fates.ts'
import type { ReviewKeyPoint } from './key-move.ts'
import {
  accuracyOf,
  isOpen,
  leadFor,
  type MistakeSeverity,
  pointsOfMistake,
  severityOf,
  winRateFor,
} from './review-formulas.ts'

/** From the best down. */
export const moveGrades = ['good', 'inaccuracy', 'mistake', 'blunder'] as const
export type MoveGrade = (typeof moveGrades)[number]

/** All that is known of one move of a game, whoever has looked at it. */
export interface JudgedMove extends RecordMove {
  readonly moveNumber: number
  readonly before: Outlook
  readonly after: Outlook
  /** What the side that moved lost with it, from 0 to 1. */
  readonly winrateLoss: number
  /** In points. */
  readonly scoreLoss?: number | undefined
  readonly grade: MoveGrade
  /** What there was to play, best first. */
  readonly candidates: readonly Line[]
  /** How the opponent makes the most of it. */
  readonly punishment: Line['points']
  /** Looked at a second time, more closely. */
  readonly rechecked: boolean
  /** Taken over from another game, so nobody's mistake here. */
  readonly excluded?: boolean | undefined
  /** Known of the worst mistakes only. */
  readonly fates?: Fates | undefined
  /** The reasons that a server gives. */
  readonly keyPoints?: readonly ReviewKeyPoint[] | undefined
}

export interface JudgedGame {
  /** Black's chances, for the start and after each move. */
  readonly winRates: readonly number[]
  readonly moves: readonly JudgedMove[]
}

export const isMistake = ({ grade, excluded }: Pick<JudgedMove, 'grade' | 'excluded'>): boolean =>
  !excluded && (grade === 'mistake' || grade === 'blunder')

/** Where the best move would have gone; undefined for a pass, and when nobody had an idea. */
export const bestPointOf = ({ candidates: [best] }: Pick<JudgedMove, 'candidates'>): BoardPoint | undefined =>
  best?.points[0]

/** The engine has looked at it, not only had a guess. */
export const isSeen = ({ visits }: Line): boolean => visits === 0 || visits >= 5

/** The best line, and those that are about as good. */
export function bestLines(color: StoneColor, lines: readonly Line[]): Line[] {
  const leadOf = ({ scoreLeadBlack = Number.NaN }: Line) => leadFor(color, scoreLeadBlack)
  return lines.filter((line, index) => index === 0 || (isSeen(line) && leadOf(lines[0]!) - leadOf(line) <= 1.5))
}

/** What there was to find instead of a mistake. */
export const betterLines = ({ color, point, candidates }: Pick<JudgedMove, 'color' | 'point' | 'candidates'>): Line[] =>
  bestLines(color, candidates).filter(({ points }) => !isSamePlace(points[0], point))

/** Whether the move was what the engine would have played. */
export const isBestMove = ({ candidates: [best], point }: Pick<JudgedMove, 'candidates' | 'point'>): boolean =>
  best !== undefined && isSamePlace(best.points[0], point)

/** Where the best move would have gone, unless it was played. */
export const missedPointOf = (move: Pick<JudgedMove, 'candidates' | 'point'>): BoardPoint | undefined =>
  isBestMove(move) ? undefined : bestPointOf(move)

/** What a side has lost with its move; nobody is blamed for what the engine itself would have played. */
export const lossOf = (
  move: Pick<JudgedMove, 'candidates' | 'point'>,
  { winrateLoss = 0, scoreLoss }: Partial<Pick<JudgedMove, 'winrateLoss' | 'scoreLoss'>>,
): Pick<JudgedMove, 'winrateLoss' | 'scoreLoss'> =>
  isBestMove(move) ? { winrateLoss: 0, scoreLoss: 0 } : { winrateLoss, scoreLoss }

/** What a move on this device is called: by the win rate that it lost, or by its points. */
export function gradeOf(boardSize: number, winrateLoss: number, scoreLoss = 0): MoveGrade {
  const severity: MistakeSeverity | undefined = severityOf(winrateLoss)
  const isMild = severity === undefined || severity === 'inaccuracy'
  return isMild && scoreLoss >= pointsOfMistake(boardSize) ? 'mistake' : (severity ?? 'good')
}

/**
 * Who misses a point again and again has made one mistake: it keeps its name where the game last turned with it, else where it
 * was worth most. Moves that were taken over from another game are nobody's.
 */
export function judgeTogether(moves: readonly JudgedMove[], copiedMoves = 0): readonly JudgedMove[] {
  const judged = moves.map((move) => ({ ...move, excluded: move.moveNumber <= copiedMoves }))
  const missed = new Map<string, number>()
  const weightOf = (move: JudgedMove) => (turnsGame(move) ? Number.POSITIVE_INFINITY : worth(move))
  for (const [index, move] of judged.entries()) {
    const { color, point } = move
    const best = bestPointOf(move)
    if (best && isMistake(move)) {
      const key = keyOf(color, best)
      const earlier = missed.get(key)
      const isWorse = earlier === undefined || weightOf(move) >= weightOf(judged[earlier]!)
      const lesser = isWorse ? earlier : index
      if (lesser !== undefined) judged[lesser] = { ...judged[lesser]!, grade: 'inaccuracy' }
      if (isWorse) missed.set(key, index)
    }
    if (point) for (const side of ['black', 'white'] as const) missed.delete(keyOf(side, point))
  }
  return judged
}

const keyOf = (color: StoneColor, { column, row }: BoardPoint) => `${color} ${column},${row}`

/** How much a mistake cost, so that the worst come first. */
const worth = ({ winrateLoss, scoreLoss = 0 }: Pick<JudgedMove, 'winrateLoss' | 'scoreLoss'>): number =>
  100 - accuracyOf(winrateLoss, scoreLoss) + scoreLoss

/** Mistakes, the worst first: those of one side, or everybody's. */
export const worstMistakes = <Move extends JudgedMove>(moves: readonly Move[], side?: StoneColor): Move[] =>
  moves
    .filter((move) => isMistake(move) && (!side || move.color === side))
    .sort((a, b) => worth(b) - worth(a) || a.moveNumber - b.moveNumber)

/** At so many mistakes of a player a coach stops. */
export const mostStops = 4

/** Whether its side was at least even before a move, and is behind after it. */
function turnsGame({ color, before, after }: JudgedMove): boolean {
  const isBehind = ({ winrateBlack = 0.5 }: Outlook) => winRateFor(color, winrateBlack) < 0.5
  return !isBehind(before) && isBehind(after)
}

/**
 * The moves that deserve a closer look: the one that lost the game, then the worst mistakes. What the engine itself would have
 * played is among them where the chances fell with it all the same.
 */
export function suspectsAmong(boardSize: number, moves: readonly JudgedMove[], side?: StoneColor): JudgedMove[] {
  const losing = moves.findLast(turnsGame)
  const byFall = moves.map((move) => {
    if (!isBestMove(move) || !isOpen(boardSize, move.before)) return move
    const { winrateLoss = 0, scoreLoss } = lossesBetween(move.color, move.before, move.after)
    return severityOf(winrateLoss)
      ? { ...move, winrateLoss, scoreLoss, grade: gradeOf(boardSize, winrateLoss, scoreLoss) }
      : move
  })
  const others = worstMistakes(byFall, side).filter(({ moveNumber }) => moveNumber !== losing?.moveNumber)
  return losing && (!side || losing.color === side) ? [losing, ...others] : others
}

/** Of moves other than its best the engine first has a guess, which is often far off. */
export const isWellSeen = ({ visits }: Line, index: number): boolean => index === 0 || visits >= 15

/**
 * Judges a move by what the engine thought before and after it. Where it had considered the move itself well enough,
 * that counts: both thoughts then come from one search.
 */
export function judgeMove(
  boardSize: number,
  moveNumber: number,
  { color, point }: RecordMove,
  before: EngineAnalysis,
  after: EngineAnalysis,
): JudgedMove {
  const { moves: candidates, winrateBlack = 0.5, scoreLeadBlack } = before
  const considered = candidates.find((line, index) => isSamePlace(line.points[0], point) && isWellSeen(line, index))
  const winrateAfter = after.winrateBlack ?? winrateBlack
  const reached = {
    winrateBlack: considered?.winrateBlack ?? winrateAfter,
    scoreLeadBlack: considered?.scoreLeadBlack ?? after.scoreLeadBlack,
  }
  const lost = lossesBetween(color, { winrateBlack, scoreLeadBlack }, reached)
  const { winrateLoss, scoreLoss } = lossOf({ candidates, point }, lost)
  return {
    moveNumber,
    color,
    point,
    before: { winrateBlack, scoreLeadBlack },
    after: { winrateBlack: winrateAfter, scoreLeadBlack: after.scoreLeadBlack },
    winrateLoss,
    scoreLoss,
    grade: gradeOf(boardSize, winrateLoss, scoreLoss),
    candidates,
    punishment: after.moves[0]?.points ?? [],
    rechecked: false,
  }
}

/** What a side lost between two positions; never less than nothing. */
export function lossesBetween(color: StoneColor, before: Outlook, after: Outlook) {
  const lost = (from: number | undefined, to: number | undefined) =>
    from === undefined || to === undefined ? undefined : Math.max(color === 'black' ? from - to : to - from, 0)
  return {
    winrateLoss: lost(before.winrateBlack, after.winrateBlack),
    scoreLoss: lost(before.scoreLeadBlack, after.scoreLeadBlack),
  }
}

/** The moves that are known well enough to be kept as answers for practice. */
export const knownAnswers = (candidates: readonly Line[]): Line[] =>
  candidates.filter(isWellSeen).filter(({ points, winrateBlack }) => points[0] && winrateBlack !== undefined)
