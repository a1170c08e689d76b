import { observer } from 'mobx-react-lite'
import { Button } from '#ui/kit/button.tsx'
import { CoachFigure } from '#ui/kit/coach/coach-figure.tsx'
import { RadioRows } from '#ui/kit/fields/choice.tsx'
import { Dialog } from '#ui/kit/overlay/dialog.tsx'
import { useAppLocale, useTexts } from '#ui/texts.ts'
import { nameOfCoach } from './catalogue/coach.ts'
import type { CoachSpeechController } from './speech/speech-controller.ts'

export interface CoachPickerProps {
  speech: CoachSpeechController
  open: boolean
  onClose: () => void
}

/** Who shall teach: a choice takes effect at once, and the dialog stays until it is closed. */
export const CoachPicker = observer(function CoachPicker({ speech, open, onClose }: CoachPickerProps) {
  const texts = useTexts()
  const locale = useAppLocale()
  return (
    <Dialog
      data-key="coach.picker"
      open={open}
      onClose={onClose}
      title={texts.chooseCoach}
      actions={<Button onClick={onClose}>{texts.close}</Button>}
    >
      <p className="mb-4">{texts.eachCoachHasTheirOwnTeaching}</p>
      <RadioRows
        label={texts.chooseCoach}
        className="-mx-4 text-ink"
        value={speech.coach}
        onValueChange={(coach) => void speech.choice.selectCoach(coach)}
        choices={speech.choice.coaches.map((coach) => ({
          value: coach.id,
          icon: (
            <CoachFigure
              coach={coach}
              size={38}
              className="rounded-full border-2"
              style={{ borderColor: coach.accentColor }}
            />
          ),
          label: nameOfCoach(coach, locale),
        }))}
      />
    </Dialog>
  )
})
