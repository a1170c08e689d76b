import { useEffect } from 'react'
import { useService } from '#ui/services.ts'
import { coachSpeechControllerFor } from './speech/scenes.ts'
import type { CoachSpeechController } from './speech/speech-controller.ts'
import type { CoachScene } from './speech/vocabulary.ts'

/** The coach of a scene, for a page that shows them: whom the player has chosen comes back when the page opens. */
export function useCoachSpeech(scene: CoachScene): CoachSpeechController {
  const speech = useService(coachSpeechControllerFor(scene))
  useEffect(() => {
    speech.choice.restoreCoachChoice().catch(() => {})
  }, [speech])
  return speech
}
