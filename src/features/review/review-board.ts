import type { Line } from '#core/engine/analysis.ts'
import { isBestMove, type JudgedMove, type MoveGrade } from '#core/engine/judged-move.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition, numbersOf } from '#core/go/game-position.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type Move, opponentOf, samePoint } from '#core/go/stone.ts'
import type { BoardMark } from '#ui/board/board-view.tsx'

/** A line that is played out on the board: the engine's own, or how a mistake is punished. */
export type ReviewLineKind = 'ai' | 'punish'

const longestLine = 12

export const reviewLinePoints = ({ candidates, punishment }: JudgedMove, line: ReviewLineKind): Line['points'] =>
  (line === 'ai' ? (candidates[0]?.points ?? []) : punishment).slice(0, longestLine)

/** A board with numbered stones on it. */
interface NumberedBoard {
  readonly stones: readonly Move[]
  /** By "column,row". */
  readonly numbers: ReadonlyMap<string, number>
}

/** Plays points in turn. A move that the rules refuse ends it. */
export function playLine(start: BoardPosition, first: Move['color'], points: Line['points']): NumberedBoard {
  const { stones, moves } = new GamePosition(start, first).along(points.map((point) => ({ point }))).at(-1)!
  return { stones, numbers: numbersOf(moves) }
}

/** The line's first steps: the engine's from before the move, the punishment from after it. */
export function reviewLineOverlay(
  move: JudgedMove,
  line: ReviewLineKind,
  step: number,
  positions: readonly BoardPosition[],
): NumberedBoard {
  const isOwn = line === 'ai'
  const start = positions[isOwn ? move.moveNumber - 1 : move.moveNumber]!
  return playLine(start, isOwn ? move.color : opponentOf(move.color), reviewLinePoints(move, line).slice(0, step))
}

export const gradeColors: Readonly<Record<MoveGrade | 'best', string>> = {
  best: '#06b6d4',
  good: '#22c55e',
  inaccuracy: '#f59e0b',
  mistake: '#f97316',
  blunder: '#ef4444',
}

export const gradeColorOf = (move: JudgedMove) => gradeColors[isBestMove(move) ? 'best' : move.grade]

/** A ring around every stone, in the colour of the move that put it there. */
export function mistakeRingMarks(
  count: number,
  board: BoardPosition,
  moves: readonly RecordMove[],
  analysed: readonly JudgedMove[],
): BoardMark[] {
  return board.listPlacedStones().flatMap(({ column, row }): BoardMark[] => {
    // The last stone that was placed there is the one that stands.
    const index = moves.slice(0, count).findLastIndex(({ point }) => point && samePoint(point, { column, row }))
    const move = analysed[index]
    return move ? [{ column, row, type: 'ring', color: gradeColorOf(move) }] : []
  })
}
