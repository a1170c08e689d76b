import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import { focusWindow } from '#features/problems/board/focus-window.ts'
import { answerSgfPoints } from './answer-sgf.ts'
import { expectedPoint, parseBoardCoordinate } from './answer-tree.ts'
import type { LessonBoardSequence, LessonContent, LessonSegment } from './lesson.ts'

/** The part of a large board that a step is about; undefined where all of it shows as well. */
export function puzzleFocusRegion(
  size: number,
  { stones }: Pick<LessonContent, 'stones'>,
  { board, question, boardSequence }: LessonSegment,
  /** Small boards are looked at from nearer, too. */
  compact = false,
): BoardRegion | undefined {
  if (!compact && size !== 19) return undefined
  const inSequence = (sequence: LessonBoardSequence | undefined): readonly BoardPoint[] =>
    [sequence?.baseBoard, ...(sequence?.frames ?? []).map((frame) => frame.board)].flatMap((shown) =>
      shown ? [...shown.stones, ...shown.marks] : [],
    )
  const points = [...(board?.stones ?? stones), ...(board?.marks ?? []), ...inSequence(boardSequence)]
  if (question) {
    const { choices, correctPoints, correctMoves, answerGraph, answerSgf, answerRevealSequence } = question
    const names = correctMoves.flatMap((line) => line.toUpperCase().match(/[A-HJ-T]\d{1,2}/g) ?? [])
    const played = [...(answerGraph?.nodes.values() ?? [])].flatMap(({ edges }) => edges.map(({ move }) => move.point))
    const all = [
      ...choices.map(({ point }) => point),
      ...correctPoints,
      expectedPoint(question, size),
      ...names.map((name) => parseBoardCoordinate(name, size)),
      ...played,
      ...answerSgfPoints(answerSgf),
      ...inSequence(answerRevealSequence),
    ]
    points.push(...all.filter((point) => point !== undefined))
  }
  return focusWindow(size, points, { widest: 32, fewest: compact ? 2 : 4 })
}
