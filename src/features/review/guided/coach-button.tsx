import { observer } from 'mobx-react-lite'
import { IconButton } from '#ui/kit/button.tsx'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { useOwnTexts } from '#ui/texts.ts'
import type { ReviewCoach } from './review-coach.ts'
import { guideTexts } from './texts.ts'

/** Who leads through the game when asked. */
export const CoachButton = observer(function CoachButton({ coach }: { coach: ReviewCoach }) {
  const texts = useOwnTexts(guideTexts)
  return (
    <IconButton label={texts.withCoach} data-key="review.with_coach" onClick={coach.open}>
      <CoachFigure
        coach={coach.speech.profile}
        expression="happy"
        size={34}
        className="rounded-full ring-2 ring-primary"
      />
    </IconButton>
  )
})
