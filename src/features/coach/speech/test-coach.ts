import { Events } from '#core/events.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { Narrator } from '#core/narrator.ts'
import type { Lifecycle, LifecycleState } from '#core/platform/lifecycle.ts'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { TestVoicePlayer } from '#core/platform/test-voice-player.ts'
import { CoachCatalogue, type CoachLine } from '../catalogue/catalogue.ts'
import { builtInProfileOrDefault } from '../catalogue/coach.ts'
import { CoachChoice, type CoachChoiceServices } from '../catalogue/coach-choice.ts'
import { linesOfScene } from './scenes.ts'
import { CoachSpeechController } from './speech-controller.ts'
import type { CoachScene } from './vocabulary.ts'

export class TestLifecycle implements Lifecycle {
  state: LifecycleState = 'resumed'
  private readonly changes = new Events<LifecycleState>()

  listen(listener: (state: LifecycleState) => void) {
    return this.changes.listen(listener)
  }

  become(state: LifecycleState) {
    this.state = state
    this.changes.emit(state)
  }
}

export const testLine = (line: Partial<CoachLine> & Pick<CoachLine, 'event' | 'text'>): CoachLine => ({
  targetType: 'GLOBAL',
  targetKey: '',
  expression: 'thinking',
  weight: 1,
  ...line,
})

export const silentCoaches: CoachChoiceServices['coaches'] = {
  fetchCoachCatalogue: async () => {},
  fetchCoachPreference: async () => undefined,
  saveCoachPreference: async () => {},
}

export interface TestCoachOptions {
  readonly locale?: AppUiLocale
  /** What the server has given the scene's coach to say. */
  readonly lines?: readonly CoachLine[]
  readonly services?: Partial<CoachChoiceServices>
}

/** A coach who is ready to speak, with everything around them in the test's hands. */
export function testCoach(scene: CoachScene, { locale = 'en', lines, services }: TestCoachOptions = {}) {
  const catalogue = new CoachCatalogue()
  if (lines) {
    const profiles = (locale === 'en' ? ['spark', 'atlas'] : ['mia', 'ethan']).map(builtInProfileOrDefault)
    catalogue.ingestCoachCatalogue(
      profiles.map((profile) => ({ profile, lines })),
      locale,
      scene,
    )
  }
  const choice = new CoachChoice(scene, locale, {
    preferences: memoryPreferences(),
    catalogue,
    coaches: silentCoaches,
    ...services,
  })
  const player = new TestVoicePlayer()
  const lifecycle = new TestLifecycle()
  const speech = new CoachSpeechController(
    scene,
    choice,
    linesOfScene[scene](catalogue),
    new Narrator(() => player),
    lifecycle,
  )
  return { speech, choice, catalogue, player, lifecycle, stop: speech.start() }
}
