import { observer } from 'mobx-react-lite'
import { samePoint } from '#core/go/stone.ts'
import type { MovePlacement } from '#ui/board/move-placement.ts'
import { answerEffects, answerMarks } from '../board/answer-marks.ts'
import { ProblemBoard } from '../board/problem-board.tsx'
import type { ProblemPlayer } from './problem-player.ts'

export interface PlayerBoardProps {
  readonly player: ProblemPlayer
  /** Whose board it is: "problems.solve", "challenge.problem". */
  readonly name: string
  /** Has moves confirmed. */
  readonly placement?: MovePlacement | undefined
  /** The player's own turns of the board, clockwise. */
  readonly quarterTurns?: number
  /** Shows a star point in any case, so that one knows where on the board this lies. */
  readonly keepStarPoint?: boolean
}

/** The board of a question, with its marks and effects. It fills the room it is given. */
export const PlayerBoard = observer(function PlayerBoard({ player, name, placement, ...look }: PlayerBoardProps) {
  const { problem, shownAnswer, ai, line, lastMove, wrong } = player
  return (
    <ProblemBoard
      dataKey={`${name}.board`}
      problem={problem}
      stones={player.stones}
      // A cross marks it better.
      lastMove={lastMove && wrong && samePoint(lastMove, wrong) ? undefined : lastMove}
      marks={[...answerMarks(shownAnswer), ...(ai?.marksFor(line) ?? [])]}
      effects={answerEffects(name, shownAnswer)}
      effectKey={player.effectKey}
      toPlay={player.toPlay}
      onPlay={player.tap}
      placement={player.tryPlay ? undefined : placement}
      {...look}
    />
  )
})
