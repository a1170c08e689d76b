import type { Move } from '#core/go/stone.ts'
import type { BoardEffect, BoardMark } from '#ui/board/board-view.tsx'
import { puzzleFocusRegion } from '../content/focus.ts'
import type { LessonBoardEffect, LessonMark } from '../content/lesson.ts'
import type { LessonBoardState } from './lesson-board.tsx'
import type { StepPlay } from './step-play.ts'

const markTypes = ['circle', 'cross', 'label', 'ring', 'square', 'triangle'] as const

const markOf = ({ kind, label, column, row }: LessonMark): BoardMark => ({
  column,
  row,
  type: markTypes.find((type) => type === kind) ?? 'circle',
  ...(label && { label }),
})

const effectOf = ({ source, ...effect }: LessonBoardEffect): BoardEffect => ({ ...effect, target: source })

/** The letter of a choice that lies on the board. */
export const letterOf = (choice: number): string => 'ABCDEFGH'[choice] ?? ''

/** The board of a lesson at this moment: a picture of a series, an answer on its way, or moves that are only tried. */
export function boardStateOf(play: StepPlay, isCompact = false): LessonBoardState {
  const { step, lesson, question, tryPlay, clock, frame, board } = play
  const boardSize = board?.size ?? lesson.boardSize
  const region = puzzleFocusRegion(boardSize, lesson, step, isCompact)
  const common = { boardSize, region }
  if (tryPlay) {
    const { at } = tryPlay
    const { stones, toPlay, move } = at
    return { ...common, id: `${boardSize}:try`, stones, lastMove: move?.point ?? null, toPlay, isPassing: true }
  }
  const beat = play.sequence?.beats.find(({ frameIndex }) => frameIndex === clock.frame)
  const position = clock.revealing ? undefined : question?.position
  // The player's answer has a mark of its own.
  const played = question?.tapped ? undefined : question?.position?.move?.point
  const stones: readonly Move[] = position?.stones ?? board?.stones ?? lesson.stones
  const { boardPresentation } = beat ?? {}
  return {
    ...common,
    id: `${boardSize}`,
    stones,
    marks: marksOf(play),
    lastMove: (clock.revealing ? play.answeredMove : played) ?? null,
    hintStone: question?.hint ? { ...question.hint, color: question.player } : null,
    effects: boardPresentation?.effects.map(effectOf) ?? [],
    effectKey: `${step.id}:${beat?.beatId ?? clock.frame}`,
    isPassing: question?.hasFailed ?? false,
    refusalAt: question?.isExercise ? question.refusalAt : undefined,
    toPlay: clock.revealing ? null : (question?.toPlay ?? null),
    ...(boardPresentation && inOwnWay(boardPresentation)),
    ...(frame && !boardPresentation && clock.frame === 0 && { stoneEnter: 'none' }),
  }
}

/** "current" leaves it to the board. */
const inOwnWay = ({ stoneEnter, stoneExit }: { readonly stoneEnter: string; readonly stoneExit: string }) => ({
  ...(stoneEnter !== 'current' && { stoneEnter }),
  ...(stoneExit !== 'current' && { stoneExit }),
})

function marksOf({ step, board, question, clock }: StepPlay): readonly BoardMark[] {
  const marks = (board?.marks ?? []).map(markOf)
  if (!question || clock.revealing) return marks
  const { tapped, hint } = question
  // What was marked to be looked at stands in the way of what has become of the answer.
  const isFree = ({ column, row }: BoardMark) =>
    ![tapped, hint].some((point) => point && point.column === column && point.row === row)
  return [
    ...marks.filter(isFree),
    ...(step.question?.choices ?? []).flatMap(({ point }, choice): BoardMark[] =>
      point ? [{ ...point, type: 'label', label: letterOf(choice) }] : [],
    ),
    ...(tapped ? [{ column: tapped.column, row: tapped.row, type: tapped.isRight ? 'circle' : 'cross' } as const] : []),
    ...(hint ? [{ ...hint, type: 'triangle' } as const] : []),
  ]
}
