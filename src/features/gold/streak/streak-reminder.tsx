import { observer } from 'mobx-react-lite'
import { useEffect, useState } from 'react'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import { coachSpeechControllerFor } from '#features/coach/speech/scenes.ts'
import { CoachSpeechPanel } from '#features/coach/speech-panel.tsx'
import { useController } from '#ui/controller.ts'
import { Button } from '#ui/kit/button.tsx'
import { useNavigation } from '#ui/navigation.ts'
import { usePageInSight } from '#ui/page-element.ts'
import { useService } from '#ui/services.ts'
import { useTexts } from '#ui/texts.ts'
import { ProtectionCard } from './learning-calendar.tsx'

interface StreakReminderProps {
  /** The backend's day. */
  readonly day: string
  readonly playerId: string
}

/** Once a day the coach at home reminds of a streak that is about to end, beside what would save it. */
const StreakReminder = observer(function StreakReminder({ day, playerId }: StreakReminderProps) {
  const texts = useTexts()
  const navigation = useNavigation()
  const preferences = useService(preferencesProvider)
  const coach = useController((get) => new CoachSpeechCoordinator(get(coachSpeechControllerFor('home'))))
  const isInSight = usePageInSight()
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    if (!isInSight || isShown) return
    let isOver = false
    const remind = async () => {
      const key = `gold.v1.${playerId}.reminderDay`
      if ((await preferences.readText(key)) === day) return
      await coach.speech.choice.restoreCoachChoice().catch(() => {})
      if (isOver) return
      const id = `learning-streak.${day}`
      // A coach who has nothing to say now is asked again at the next visit.
      const speaks = coach.submitSpeechRequest({
        about: 'learning',
        event: 'streakReminder',
        id,
        evidenceSource: 'acceptedBusinessState',
      })
      if (!speaks) return
      setShown(true)
      await preferences.write(key, day)
    }
    remind().catch(() => {})
    return () => {
      isOver = true
    }
  }, [isInSight, isShown, day, playerId, preferences, coach])
  if (!isShown) return null
  return (
    <div data-key="home.streak_reminder" className="flex flex-col gap-2">
      {/* Two lines at most, and no name over them. */}
      <CoachSpeechPanel
        speech={coach.speech}
        avatarSize={72}
        tappable={false}
        className="px-3 [&_.coach-bubble>:first-child]:sr-only [&_.coach-bubble>:last-child]:line-clamp-2"
      />
      <Button
        kind="soft"
        size="small"
        className="self-end"
        icon={<ProtectionCard className="size-6" />}
        data-key="home.protect_streak"
        onClick={() => navigation.push('/streak')}
      >
        {texts.streakProtectionCard}
      </Button>
    </div>
  )
})

export default StreakReminder
