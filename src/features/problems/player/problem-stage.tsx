import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import type { Sayable } from '#core/l10n/say.ts'
import type { MovePlacement } from '#ui/board/move-placement.ts'
import { PracticeStage } from '#ui/kit/game/practice-stage.tsx'
import { AiSolvePanel } from '../ai-solve/ai-solve-panel.tsx'
import { answerEffects, answerMarks } from '../board/answer-marks.ts'
import { ObjectiveStrip } from '../board/objective-strip.tsx'
import { ProblemBoard } from '../board/problem-board.tsx'
import { ProblemDialogue } from '../board/problem-dialogue.tsx'
import type { ProblemPlayer } from './problem-player.ts'

export interface ProblemStageProps {
  readonly player: ProblemPlayer
  /** Whose board it is: "problems.solve", "challenge.problem". */
  readonly name: string
  readonly top?: ReactNode
  readonly bottom?: ReactNode
  /** What else stands beside the question. */
  readonly strip?: ReactNode
  /** In place of the player's own. */
  readonly message?: Sayable | undefined
  readonly badge?: ReactNode
  /** What there is to do about the last move. */
  readonly action?: ReactNode
  /** Has moves confirmed. */
  readonly placement?: MovePlacement | undefined
  readonly quarterTurns?: number
}

/** A problem that is being solved, with all that belongs to it but the tools. */
export const ProblemStage = observer(function ProblemStage(props: ProblemStageProps) {
  const { player, name, message = player.message, placement, quarterTurns = 0 } = props
  const { problem, shownAnswer, wrong, ai, line } = player
  return (
    <PracticeStage
      top={props.top}
      strip={
        <ObjectiveStrip problem={problem} tries={player.tryPlay?.toPlay}>
          {props.strip}
        </ObjectiveStrip>
      }
      board={
        <ProblemBoard
          dataKey={`${name}.board`}
          problem={problem}
          stones={player.stones}
          lastMove={player.lastMove}
          marks={[...answerMarks(shownAnswer), ...(ai?.marksFor(line) ?? [])]}
          effects={answerEffects(name, shownAnswer)}
          effectKey={player.effectKey}
          toPlay={player.toPlay}
          onPlay={player.tap}
          placement={player.tryPlay ? undefined : placement}
          quarterTurns={quarterTurns}
        />
      }
      verdict={player.verdict}
      bottom={props.bottom}
    >
      <ProblemDialogue
        problem={problem}
        message={message}
        tone={shownAnswer.solved ? 'right' : wrong ? 'wrong' : 'plain'}
        action={ai?.isOpen ? <AiSolvePanel ai={ai} moves={line} boardSize={problem.boardSize} /> : props.action}
      >
        {props.badge}
      </ProblemDialogue>
    </PracticeStage>
  )
})
