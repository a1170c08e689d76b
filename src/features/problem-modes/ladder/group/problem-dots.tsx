import { observer } from 'mobx-react-lite'
import { useEffect, useRef } from 'react'
import { comeIntoSight } from '#ui/kit/motion.ts'
import { useTexts } from '#ui/texts.ts'
import type { GroupClimb } from './group-climb.ts'

/** The problems of the group in a row: what is solved, and where one is. */
export const ProblemDots = observer(function ProblemDots({ climb }: { climb: GroupClimb }) {
  const texts = useTexts()
  const current = useRef<HTMLButtonElement>(null)
  const slots = climb.group?.slots ?? []
  const { index: place } = climb
  // biome-ignore lint/correctness/useExhaustiveDependencies: another problem is another dot.
  useEffect(() => {
    comeIntoSight(current.current, { block: 'nearest', inline: 'center' })
  }, [place])
  return (
    <div className="flex items-center gap-3 px-1 text-sm">
      <span className="flex-none font-semibold">{texts.problemXOfX(place + 1, slots.length)}</span>
      <div data-key="ladder.problem.indicators" className="ladder-dots">
        {slots.map((slot, index) => {
          const isCurrent = index === place
          return (
            <button
              key={slot.slotNo}
              ref={isCurrent ? current : undefined}
              type="button"
              className="ladder-dot"
              data-key={`ladder.problem.indicator.${index}`}
              data-solved={climb.isSolved(slot) || undefined}
              aria-label={texts.problemXOfX(index + 1, slots.length)}
              aria-current={isCurrent || undefined}
              disabled={!climb.canOpen(index)}
              onClick={() => climb.choose(index)}
            />
          )
        })}
      </div>
      <span className="flex-none text-muted tabular-nums">{texts.solvedFraction(climb.solvedCount, slots.length)}</span>
    </div>
  )
})
