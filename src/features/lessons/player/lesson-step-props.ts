import { type ContentLanguage, textIn } from '../content/lesson.ts'
import { letterOf } from './lesson-board-state.ts'
import type { LessonBodyProps } from './lesson-body.tsx'
import type { LessonHelp } from './lesson-help.ts'
import type { StepPlay } from './step-play.ts'

/** The bar beside moves that are only tried. */
export const tryPlayOf = (
  { tryPlay, lastTryRefused }: StepPlay,
  player: Pick<Asked, 'toggleTryPlay'>,
): Pick<LessonBodyProps, 'tryPlay'> => ({
  tryPlay: tryPlay && {
    colorToMove: tryPlay.toPlay,
    hasMoves: tryPlay.moves.length > 0,
    lastTryRefused,
    onUndo: tryPlay.undo,
    onReset: tryPlay.reset,
    onExit: player.toggleTryPlay,
  },
})

/** The answers that one can choose from, with what has become of them. */
export const choicesOf = (
  { step, question }: StepPlay,
  language: ContentLanguage,
): Pick<LessonBodyProps, 'choices' | 'onChoose'> => ({
  choices:
    step.question && step.question.choices.length > 0
      ? step.question.choices.map(({ id, text, point, correct }, index) => ({
          key: id,
          text: textIn(text, language),
          letter: point && letterOf(index),
          answer: question?.isClosed && correct ? 'right' : question?.choice === id && !correct ? 'wrong' : undefined,
        }))
      : undefined,
  onChoose: question && !question.isClosed ? question.choose : undefined,
})

type Asked = Record<'explain' | 'toggleTryPlay' | 'retry', () => void>

/** What can be done about a question. */
export const toolsOf = ({ step, question, tryPlay, isExplaining }: StepPlay, player: Asked) => ({
  nextHighlighted: question?.isClosed ?? false,
  onExplain: question ? player.explain : undefined,
  explaining: isExplaining,
  onTryMoves: step.board ? player.toggleTryPlay : undefined,
  tryingMoves: tryPlay !== undefined,
  onRestart: question?.hasBegun ? player.retry : undefined,
  restartHighlighted: question?.isWaiting ?? false,
  onPass: question?.canPass ? question.pass : undefined,
})

/** Where hints are given: how many are left today. */
export const hintToolOf = ({ question, tryPlay }: StepPlay, hint: () => void, { left }: LessonHelp) => ({
  hintVisible: true,
  hintBadge: left?.toString(),
  onHint: question?.canHint && !tryPlay ? hint : undefined,
})
