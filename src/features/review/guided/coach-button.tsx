import { observer } from 'mobx-react-lite'
import { useCoachSpeech } from '#features/coach/use-coach-speech.ts'
import { IconButton } from '#ui/kit/button.tsx'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { useOwnTexts } from '#ui/texts.ts'
import { guideTexts } from './texts.ts'

/** The player's coach, who leads through the game when asked. */
export const CoachButton = observer(function CoachButton({ onTap }: { onTap: () => void }) {
  const texts = useOwnTexts(guideTexts)
  const { profile } = useCoachSpeech('gameReview')
  return (
    <IconButton label={texts.withCoach} data-key="review.with_coach" onClick={onTap}>
      <CoachFigure coach={profile} expression="happy" size={34} className="rounded-full ring-2 ring-primary" />
    </IconButton>
  )
})
