import { Check, Lightbulb, RotateCcw, ScrollText, Undo2 } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import type { Problem } from '#core/problems/problem.ts'
import { useController } from '#ui/controller.ts'
import { ActionBar } from '#ui/kit/card.tsx'
import { ToolButton } from '#ui/kit/game/practice-stage.tsx'
import { useSay, useTexts } from '#ui/texts.ts'
import { AiSolveButton, aiSolveOf } from '../ai-solve/ai-solve-button.tsx'
import { SolutionControls } from '../board/solution-controls.tsx'
import { countSolved } from '../solve/attempt.ts'
import { type ProblemHost, ProblemPlayer, type ProblemPlayerOptions } from './problem-player.ts'
import { ProblemStage } from './problem-stage.tsx'
import { newPuzzleCoach, usePuzzleCoach } from './puzzle-coach.ts'

export interface ProblemPlayerViewProps extends ProblemPlayerOptions {
  readonly problem: Problem
  /** Another one is another try, also at the same problem. */
  readonly attempt?: number
  /** Hears how it goes. */
  readonly host: ProblemHost
  /** What is solved here counts for the player, and the host does not tell the server of it. */
  readonly isCounted?: boolean
  /** Whose board it is. */
  readonly 'data-key': string
  /** What stands above the board and below the controls. */
  readonly header?: ReactNode
  readonly footer?: ReactNode
}

/** Everything to solve one problem after another with: board, coach and controls. */
export const ProblemPlayerView = observer(function ProblemPlayerView(props: ProblemPlayerViewProps) {
  const { problem, attempt = 0, host, isCounted, header, footer, 'data-key': key, ...options } = props
  const say = useSay()
  usePuzzleCoach()
  const player = useController((get) => {
    const services = {
      sounds: get(soundEffectsProvider),
      coach: newPuzzleCoach(get),
      newAi: aiSolveOf(get, say),
      count: isCounted ? countSolved(get, problem) : undefined,
    }
    return new ProblemPlayer(problem, host, services, options)
  }, `${attempt} ${problem.id} ${problem.slug}`)
  return (
    <div className="h-full" data-key={key}>
      <ProblemStage
        player={player}
        name="challenge.problem"
        top={header}
        bottom={
          <>
            <PlayerControls player={player} />
            {footer}
          </>
        }
      />
    </div>
  )
})

const PlayerControls = observer(function PlayerControls({ player }: { player: ProblemPlayer }) {
  const texts = useTexts()
  const { tryPlay, replay, isBusy } = player
  if (tryPlay) {
    return (
      <ActionBar docked className="gap-1">
        <AiSolveButton player={player} data-key="challenge.aiSolve" />
        <ToolButton
          icon={<Undo2 />}
          label={texts.undoMove}
          data-key="challenge.try.undo"
          onClick={tryPlay.moves.length > 0 ? player.undoTryMove : undefined}
        />
        <ToolButton
          icon={<Check />}
          label={texts.endTryPlay}
          data-key="challenge.try.end"
          onClick={player.endTryPlay}
        />
      </ActionBar>
    )
  }
  if (replay) {
    return <SolutionControls replay={replay} onStep={replay.goTo} onTry={player.explore} onEnd={player.leaveSolution} />
  }
  const hasFailed = player.verdict?.isRight === false && !player.canHint
  return (
    <ActionBar docked className="gap-1">
      <ToolButton
        icon={<RotateCcw />}
        label={hasFailed ? texts.tryAgain : texts.reset}
        main={hasFailed}
        data-key="challenge.rpg.reset"
        onClick={isBusy ? undefined : player.reset}
      />
      <ToolButton
        icon={<Lightbulb />}
        label={texts.hint}
        main
        data-key="challenge.rpg.hint"
        onClick={player.canHint ? player.showHint : undefined}
      />
      <AiSolveButton player={player} data-key="challenge.aiSolve" />
      {player.canShowSolution && (
        <ToolButton
          icon={<ScrollText />}
          label={texts.showAnswer}
          data-key="challenge.solution.show"
          onClick={isBusy ? undefined : player.showSolution}
        />
      )}
    </ActionBar>
  )
})
