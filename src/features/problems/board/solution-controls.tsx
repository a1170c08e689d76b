import { ChevronFirst, ChevronLast, ChevronLeft, ChevronRight, Hand } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { ToolRow } from '#ui/kit/game/tool-row.tsx'
import { useTexts } from '#ui/texts.ts'
import type { ProblemPlayer } from '../player/problem-player.ts'
import type { SolutionReplay } from '../player/solution-replay.ts'

/** Goes through a solution, lets one try from any step, and ends it. */
export const SolutionControls = observer(function SolutionControls({
  player,
  replay,
}: {
  player: ProblemPlayer
  replay: SolutionReplay
}) {
  const texts = useTexts()
  const { step, last } = replay
  const go = (key: string, icon: ReactNode, label: string, to: number) => ({
    key: `problems.solution.${key}`,
    icon,
    label,
    main: key === 'next',
    run: to >= 0 && to <= last && to !== step ? () => player.showStep(to) : undefined,
  })
  return (
    <div className="flex w-full flex-col gap-1">
      <div className="flex items-center justify-between gap-2 px-2">
        <p data-key="problems.solution.status" className="text-sm font-semibold tabular-nums">
          {last > 0 ? texts.answerStepXX(step, last) : texts.thisProblemHasNoAnswerLine}
        </p>
        <Button kind="soft" size="small" data-key="problems.solution.end" onClick={player.leaveSolution}>
          {texts.endAnswer}
        </Button>
      </div>
      <ToolRow
        tools={[
          go('first', <ChevronFirst />, texts.toStart, 0),
          go('prev', <ChevronLeft />, texts.previous, step - 1),
          go('next', <ChevronRight />, texts.next, step + 1),
          go('last', <ChevronLast />, texts.toEnd, last),
          { key: 'problems.solution.try', icon: <Hand />, label: texts.tryFromHere, run: player.explore },
        ]}
      />
    </div>
  )
})
