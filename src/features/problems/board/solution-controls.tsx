import { ChevronFirst, ChevronLast, ChevronLeft, ChevronRight, Hand } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { Button } from '#ui/kit/button.tsx'
import { ActionBar } from '#ui/kit/card.tsx'
import { ToolButton } from '#ui/kit/game/practice-stage.tsx'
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
  const buttons = [
    { key: 'first', icon: <ChevronFirst />, label: texts.toStart, to: 0, on: step > 0 },
    { key: 'prev', icon: <ChevronLeft />, label: texts.previous, to: step - 1, on: step > 0 },
    { key: 'next', icon: <ChevronRight />, label: texts.next, to: step + 1, on: step < last },
    { key: 'last', icon: <ChevronLast />, label: texts.toEnd, to: last, on: step < last },
  ]
  return (
    <ActionBar docked className="flex-col gap-2">
      <p data-key="problems.solution.status" className="text-sm font-semibold tabular-nums">
        {last > 0 ? texts.answerStepXX(step, last) : texts.thisProblemHasNoAnswerLine}
      </p>
      <div className="flex w-full gap-1">
        {buttons.map(({ key, to, on, ...button }) => (
          <ToolButton
            key={key}
            {...button}
            main={key === 'next'}
            data-key={`problems.solution.${key}`}
            onClick={on ? () => onStep(to) : undefined}
          />
        ))}
        <ToolButton icon={<Hand />} label={texts.tryFromHere} data-key="problems.solution.try" onClick={onTry} />
      </div>
      <Button kind="soft" size="small" wide data-key="problems.solution.end" onClick={onEnd}>
        {texts.endAnswer}
      </Button>
    </ActionBar>
  )
})
