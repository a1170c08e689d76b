import { observer } from 'mobx-react-lite'
import { Button } from '#ui/kit/button.tsx'
import { useTexts } from '#ui/texts.ts'
import type { PuzzleCourseCoach } from './puzzle-course-coach.ts'

interface PuzzleCoachActionsProps {
  readonly coach: PuzzleCourseCoach
  /** The page itself has nothing against it. */
  readonly isAllowed: boolean
  /** While the player looks around, nobody leads on. */
  readonly isExploring: boolean
}

/** What the player can answer to the coach of a set of puzzles. */
export const PuzzleCoachActions = observer(function PuzzleCoachActions(props: PuzzleCoachActionsProps) {
  const { coach, isAllowed, isExploring } = props
  const texts = useTexts()
  const actions = [
    coach.isOffering && { key: 'enable', label: texts.enableAuto, run: () => coach.setAutomatic(true) },
    coach.isOffering && { key: 'manual-next', label: texts.nextManually, run: coach.moveOnByHand },
    !coach.isOffering &&
      coach.canResume &&
      !isExploring && { key: 'resume', label: texts.resumeAuto, run: coach.resume },
    !coach.isOffering &&
      coach.status === 'saveFailed' && { key: 'retry-save', label: texts.lessonRetrySave, run: coach.retrySave },
  ].filter((action) => action !== false)
  if (actions.length === 0) return null
  return (
    <div data-key="puzzle-coach-actions" className="mx-3 mt-1 mb-2 flex flex-wrap justify-center gap-1">
      {coach.isOffering && <p className="w-full text-center text-sm">{texts.autoAdvanceAfterSolving}</p>}
      {actions.map(({ key, label, run }) => (
        <Button
          key={key}
          kind="quiet"
          size="small"
          disabled={!isAllowed || !coach.isReady}
          data-key={`puzzle-coach-${key}`}
          onClick={() => void run()}
        >
          {label}
        </Button>
      ))}
    </div>
  )
})
