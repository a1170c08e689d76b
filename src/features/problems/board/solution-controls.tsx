import { ChevronFirst, ChevronLast, ChevronLeft, ChevronRight, Hand } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import type { ReactNode } from 'react'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { ToolRow } from '#ui/kit/game/tool-row.tsx'
import { useTexts } from '#ui/texts.ts'
import type { SolutionReplay } from '../player/solution-replay.ts'

/** Goes through a solution, lets one try from any step, and ends it. */
export const SolutionControls = observer(function SolutionControls({
  replay,
  onStep,
  onTry,
  onEnd,
}: {
  replay: SolutionReplay
  onStep: (step: number) => void
  onTry?: () => void
  onEnd: () => void
}) {
  const texts = useTexts()
  const { step, last } = replay
  const go = (key: string, icon: ReactNode, label: string, to: number) => ({
    key: `problems.solution.${key}`,
    icon,
    label,
    main: key === 'next',
    run: to >= 0 && to <= last && to !== step ? () => onStep(to) : undefined,
  })
  return (
    <ActionBar docked className="flex-col gap-2">
      <p data-key="problems.solution.status" className="text-sm font-semibold tabular-nums">
        {last > 0 ? texts.answerStepXX(step, last) : texts.thisProblemHasNoAnswerLine}
      </p>
      <ToolRow
        tools={[
          go('first', <ChevronFirst />, texts.toStart, 0),
          go('prev', <ChevronLeft />, texts.previous, step - 1),
          go('next', <ChevronRight />, texts.next, step + 1),
          go('last', <ChevronLast />, texts.toEnd, last),
          { key: 'problems.solution.try', icon: <Hand />, label: texts.tryFromHere, run: onTry },
        ]}
      />
      <Button kind="soft" size="small" wide data-key="problems.solution.end" onClick={onEnd}>
        {texts.endAnswer}
      </Button>
    </ActionBar>
  )
})
