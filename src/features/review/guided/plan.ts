import type { Line } from '#core/engine/analysis.ts'
import { betterLines, type JudgedMove, worstMistakes } from '#core/engine/judged-move.ts'
import {
  classifyKeyMove,
  type KeyMoveDetail,
  nearestPoints,
  pointDistance,
  type ReviewKeyPoint,
} from '#core/engine/key-move.ts'
import { gamePhaseOf } from '#core/engine/review-formulas.ts'
import { type GamePosition, positionsOf } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { topicsOnBoard } from '#features/coach/speech/game-lines.ts'
import type { ReviewAnalysis } from '../analysis.ts'
import { putInAtari, type Why, whyOf } from '../why.ts'

/** A finished game for a coach to lead through. */
export interface GuidedGame {
  /** Names the game, on the server or on this device. */
  readonly id: string
  readonly record: GameRecord
  /** Those that are known to be mistakes must be among them. */
  readonly moves: readonly (JudgedMove & { readonly why?: Why })[]
  /** Whose moves are looked at; without it the player is asked. */
  readonly side?: StoneColor | undefined
  /** Who has judged them. */
  readonly by: ReviewAnalysis['by']
  /** The server's name for it. */
  readonly analysisId?: string | undefined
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
  readonly keyPoints: readonly ReviewKeyPoint[]
  /** Why it was a mistake, in a word. */
  readonly why: Why
  /** The stones around the better move. */
  readonly near: readonly BoardPoint[]
  /** What a saying could be about. */
  readonly topics: readonly string[]
}

const mostStops = 4
/** On an emptier board there is little to look at. */
const fewestStones = 4
const around = 2

/** The player's worst mistakes, in the order of the game. */
export function planReview({ record, moves }: GuidedGame, side: StoneColor): readonly ReviewStop[] {
  const positions = positionsOf(record)
  return worstMistakes(moves, side)
    .filter(({ moveNumber }) => positions[moveNumber - 1]!.stones.length >= fewestStones)
    .slice(0, mostStops)
    .sort((a, b) => a.moveNumber - b.moveNumber)
    .map((move) => stopAt(move, positions))
}

function stopAt(move: GuidedGame['moves'][number], positions: readonly GamePosition[]): ReviewStop {
  const before = move.moveNumber - 1
  const position = positions[before]!
  const detail = classifyKeyMove(move, {
    board: position.board,
    earlier: positions[before - 1]?.board,
    lastPoint: position.move?.point,
  })
  const good = betterLines(move).filter(({ points }) => points[0])
  const [best] = good
  const keyPoints = keyPointsOf(detail, move, position)
  return {
    move,
    position,
    best,
    good,
    keyPoints,
    why: move.why ?? whyOf(detail, move, position.board),
    near: best ? stonesAround(best.points[0]!, position) : [],
    topics: topicsOf(keyPoints, position.board.size, move.moveNumber),
  }
}

function stonesAround(point: BoardPoint, { stones }: GamePosition): readonly BoardPoint[] {
  const close = stones.filter((stone) => pointDistance(stone, point) <= around)
  return nearestPoints(close, point).map(({ column, row }) => ({ column, row }))
}

/** What the coach can give as reasons, the plainest first. */
function keyPointsOf(
  detail: KeyMoveDetail,
  { color, point }: JudgedMove,
  { board }: GamePosition,
): readonly ReviewKeyPoint[] {
  const { savable, capturable, kind } = detail
  const about = (code: string, stones: KeyMoveDetail['savable'], ...exposures: ReviewKeyPoint['exposure'][]) =>
    stones.length ? exposures.map((exposure) => ({ code, exposure, stoneCount: stones.length, stones })) : []
  const endangered = putInAtari(board, color, point).filter(({ column, row }) => board.stoneAt(column, row))
  return [
    ...about('OWN_IN_ATARI', savable, 'OBSERVE', 'REVEAL'),
    ...about('BEST_CAPTURES', capturable, 'HINT', 'REVEAL'),
    ...about('OWN_ATARI_AFTER', endangered, 'OBSERVE'),
    ...(kind === 'missedUrgent'
      ? (['HINT', 'REVEAL'] as const).map((exposure) => ({ code: 'REPEAT_URGENT', exposure, stones: [] }))
      : []),
  ]
}

const topicsOfCode: Readonly<Record<string, readonly string[]>> = {
  OWN_IN_ATARI: ['liberties', 'safety'],
  OWN_ATARI_AFTER: ['liberties', 'safety'],
  BEST_CAPTURES: ['tesuji', 'value'],
  REPEAT_URGENT: ['judgment', 'tenuki', 'value'],
}

const topicsOfPhase = {
  opening: ['opening', 'base', 'joseki'],
  middleGame: ['attack', 'connect_cut', 'shape', 'invasion', 'safety'],
  endgame: ['endgame', 'sente', 'counting'],
} as const

const generalTopics = ['purpose', 'calculation', 'opponent', 'value']

function topicsOf([reason]: readonly ReviewKeyPoint[], boardSize: number, moveNumber: number): readonly string[] {
  const topics = reason ? topicsOfCode[reason.code]! : topicsOfPhase[gamePhaseOf(boardSize, moveNumber)]
  const fitting = topicsOnBoard(boardSize, topics)
  return fitting.length ? fitting : generalTopics
}
