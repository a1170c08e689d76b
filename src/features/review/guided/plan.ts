import type { Line } from '#core/engine/analysis.ts'
import { betterLines, type JudgedMove, mostStops, worstMistakes } from '#core/engine/judged-move.ts'
import {
  categoryOf,
  classifyKeyMove,
  type MistakeCategory,
  nearestPoints,
  type ReviewKeyPoint,
} from '#core/engine/key-move.ts'
import { type GamePosition, positionsOf } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { type BoardPoint, isSamePlace, pointDistance, type StoneColor } from '#core/go/stone.ts'
import { topicsOnBoard } from '#features/coach/speech/game-lines.ts'
import type { ReviewAnalysis } from '../analysis.ts'
import type { GameReviewSummary } from '../summary.ts'
import { type Why, whyOf } from '../why.ts'
import { keyPointsOf, type Missed } from './key-points.ts'

/** A finished game for a coach to lead through. */
export interface GuidedGame {
  /** Names the game, on the server or on this device. */
  readonly id: string
  readonly record: GameRecord
  /** Those that are known to be mistakes must be among them. */
  readonly moves: readonly PlannedMove[]
  /** Whose moves are looked at; without it the player is asked. */
  readonly side?: StoneColor | undefined
  /** Who has judged them. */
  readonly by: ReviewAnalysis['by']
  readonly specKey?: string | undefined
  /** The server's name for it. */
  readonly analysisId?: string | undefined
  readonly summary?: GameReviewSummary | undefined
}

interface PlannedMove extends JudgedMove {
  readonly why?: Why | undefined
}

/** A mistake at which the coach stops. */
export interface ReviewStop {
  readonly move: JudgedMove
  /** Before the mistake. */
  readonly position: GamePosition
  /** What to play instead; without it there is nothing to find. */
  readonly best?: Line | undefined
  /** All that would have been as good. */
  readonly good: readonly Line[]
  readonly missed?: Missed | undefined
  readonly keyPoints: readonly ReviewKeyPoint[]
  /** Why it was a mistake, in a word. */
  readonly why: Why
  readonly category?: MistakeCategory | undefined
  /** The stones around the better move. */
  readonly near: readonly BoardPoint[]
  /** What a saying could be about. */
  readonly topics: readonly string[]
}

/** On an emptier board there is little to look at. */
const fewestStones = 4
const around = 2

/** The mistakes at which a coach may stop, the worst first. */
export const mistakesToStopAt = <Move extends JudgedMove>(
  moves: readonly Move[],
  positions: readonly GamePosition[],
  side?: StoneColor,
): Move[] =>
  worstMistakes(moves, side).filter(({ moveNumber }) => positions[moveNumber - 1]!.stones.length >= fewestStones)

/** The player's worst mistakes, in the order of the game. */
export function planReview({ record, moves }: GuidedGame, side: StoneColor): readonly ReviewStop[] {
  const positions = positionsOf(record)
  return mistakesToStopAt(moves, positions, side)
    .slice(0, mostStops)
    .sort((a, b) => a.moveNumber - b.moveNumber)
    .map((move) => stopAt(move, positions[move.moveNumber - 1]!, record.moves.length))
}

function stopAt(move: PlannedMove, position: GamePosition, moveCount: number): ReviewStop {
  const { board, before } = position
  const { color, point, moveNumber, scoreLoss = 0, fates } = move
  const detail = classifyKeyMove(move, { board, earlier: before?.board, lastPoint: position.move?.point })
  const good = betterLines(move).filter(({ points }) => points[0])
  const [best] = good
  const better = best?.points[0]
  const missed = better && { position, color, point, better, cost: scoreLoss, kind: detail.kind, fates }
  const told = move.keyPoints ?? []
  const isNew = ({ code }: ReviewKeyPoint) => !told.some((point) => point.code === code)
  const keyPoints = [...told, ...(missed ? keyPointsOf(missed).filter(isNew) : [])]
  const category = categoryOf(detail, board.size, moveNumber)
  return {
    move,
    position,
    best,
    good,
    missed,
    keyPoints,
    why: move.why ?? whyOf(detail, move, board),
    category,
    near: better ? stonesAround(better, position) : [],
    topics: topicsOf(keyPoints, category, board.size, moveNumber, moveCount),
  }
}

/** The same stop for somebody who has found another good move than the best: what is said of the move is true of theirs. */
export function withAnswer(stop: ReviewStop, answer: BoardPoint, moveCount: number): ReviewStop {
  const { move, position, good } = stop
  const isAnswer = ({ points }: Line) => isSamePlace(points[0], answer)
  if (!stop.best || isAnswer(stop.best)) return stop
  const candidates = [...good.filter(isAnswer), ...move.candidates.filter((line) => !isAnswer(line))]
  const judged = { ...move, candidates, why: undefined, keyPoints: undefined, fates: undefined }
  return { ...stopAt(judged, position, moveCount), good }
}

function stonesAround(point: BoardPoint, { stones }: GamePosition): readonly BoardPoint[] {
  const close = stones.filter((stone) => pointDistance(stone, point) <= around)
  return nearestPoints(close, point).map(({ column, row }) => ({ column, row }))
}

const topicsOfCode: Readonly<Record<string, readonly string[]>> = {
  OWN_GROUP_DIES: ['life_death', 'safety'],
  MISSED_KILL: ['life_death', 'attack'],
  OWN_ATARI_AFTER: ['liberties', 'safety'],
  OWN_IN_ATARI: ['liberties', 'safety'],
  SHORT_LIBERTY_GROUP: ['liberties', 'safety'],
  BEST_ATARI: ['tesuji', 'liberties'],
  BEST_DOUBLE_ATARI: ['tesuji', 'liberties'],
  BEST_CAPTURES: ['tesuji', 'value'],
  BEST_RESCUES: ['escape', 'connect_cut'],
  REPEAT_URGENT: ['judgment', 'tenuki', 'value'],
  TACTIC_LADDER: ['ladder', 'tesuji'],
  TACTIC_LADDER_AGAINST: ['ladder', 'tesuji'],
  TACTIC_KO: ['ko', 'semeai', 'calculation'],
}

const topicsOfCategory: Readonly<Record<MistakeCategory, readonly string[]>> = {
  LIFE_AND_DEATH: ['life_death', 'semeai', 'order'],
  ENDGAME_LOSS: ['endgame', 'sente', 'counting', 'order'],
  OPENING_DIRECTION: ['opening', 'base', 'joseki', 'invasion'],
  CAPTURE_OVERSIGHT: ['liberties', 'tesuji', 'calculation'],
}

const topicsOfPhase = {
  opening: ['opening', 'base', 'joseki'],
  middleGame: ['attack', 'connect_cut', 'shape', 'invasion', 'safety'],
  endgame: ['endgame', 'sente', 'counting'],
} as const

const generalTopics = ['purpose', 'calculation', 'opponent', 'value']

function topicsOf(
  keyPoints: readonly ReviewKeyPoint[],
  category: MistakeCategory | undefined,
  boardSize: number,
  moveNumber: number,
  moveCount: number,
): readonly string[] {
  const ofReason = keyPoints.map(({ code }) => topicsOfCode[code]).find(Boolean)
  const ofCategory = category && topicsOfCategory[category]
  const phase = phaseForSayings(boardSize, moveNumber, moveCount)
  const fitting = topicsOnBoard(boardSize, ofReason ?? ofCategory ?? topicsOfPhase[phase])
  return fitting.length ? fitting : generalTopics
}

/** An endgame needs a game that was long enough to have one. */
function phaseForSayings(boardSize: number, moveNumber: number, moveCount: number): keyof typeof topicsOfPhase {
  if (moveNumber <= 2 * boardSize) return 'opening'
  const isLate = moveNumber > 6 * boardSize && moveNumber > Math.floor((3 * moveCount) / 4)
  return isLate ? 'endgame' : 'middleGame'
}
