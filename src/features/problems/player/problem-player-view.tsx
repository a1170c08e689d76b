import { Lightbulb, RotateCcw, ScrollText } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { soundEffectsProvider } from '#core/platform/sound-effects.ts'
import type { Problem } from '#core/problems/problem.ts'
import { useController } from '#ui/controller.ts'
import { ActionBar } from '#ui/kit/card.tsx'
import { ToolRow, type Tools } from '#ui/kit/game/tool-row.tsx'
import { useTexts } from '#ui/texts.ts'
import { aiSolveOf, useAiSolveTool } from '../ai-solve/ai-solve-tool.tsx'
import { countAttempt } from '../solve/attempt.ts'
import { type ProblemHost, ProblemPlayer, type ProblemPlayerOptions } from './problem-player.ts'
import { ProblemStage } from './problem-stage.tsx'
import { newPuzzleCoach, usePuzzleCoach } from './puzzle-coach.ts'
import { tryPlayTools } from './try-play-tools.tsx'

export interface ProblemPlayerViewProps extends ProblemPlayerOptions {
  readonly problem: Problem
  /** Another one is another try, also at the same problem. */
  readonly attempt?: number
  /** Hears how it goes. */
  readonly host: ProblemHost
  /** Answers count for the player, and the host does not tell the server of them. */
  readonly isCounted?: boolean
  /** The engine may be asked. */
  readonly offersAi?: boolean
  /** Whose board it is. */
  readonly 'data-key': string
  /** What stands above the board and below the controls. */
  readonly header?: ReactNode
  readonly footer?: ReactNode
}

/** Everything to solve one problem after another with: board, coach and controls. */
export const ProblemPlayerView = observer(function ProblemPlayerView(props: ProblemPlayerViewProps) {
  const { problem, attempt = 0, host, isCounted, offersAi, header, footer, 'data-key': key, ...options } = props
  usePuzzleCoach()
  const player = useController((get) => {
    const services = {
      sounds: get(soundEffectsProvider),
      coach: newPuzzleCoach(get),
      ...(offersAi && { newAi: aiSolveOf(get) }),
      count: isCounted ? countAttempt(get, problem) : undefined,
    }
    return new ProblemPlayer(problem, host, services, options)
  }, `${attempt} ${problem.id} ${problem.slug}`)
  return (
    <div className="h-full" data-key={key}>
      <ProblemStage
        player={player}
        name="challenge.problem"
        messageKey="challenge.rpg.message"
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
  const [aiSolve, question] = useAiSolveTool(player, 'challenge.aiSolve')
  const { tryPlay, replay, isBusy } = player
  const hasFailed = player.verdict?.isRight === false && !player.canHint
  const solving: Tools = [
    {
      key: 'challenge.rpg.reset',
      icon: <RotateCcw />,
      label: hasFailed ? texts.tryAgain : texts.reset,
      main: hasFailed,
      run: isBusy ? undefined : player.reset,
    },
    {
      key: 'challenge.rpg.hint',
      icon: <Lightbulb />,
      label: texts.hint,
      main: true,
      run: player.canHint ? player.showHint : undefined,
    },
    aiSolve,
    player.canShowSolution && {
      key: 'challenge.solution.show',
      icon: <ScrollText />,
      label: texts.showAnswer,
      run: isBusy || replay ? undefined : player.showSolution,
    },
  ]
  return (
    <ActionBar docked>
      <ToolRow tools={tryPlay ? [aiSolve, ...tryPlayTools(texts, player, 'challenge.try', 'end')] : solving} />
      {question}
    </ActionBar>
  )
})
