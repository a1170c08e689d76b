import { reaction } from 'mobx'
import { type Get, type Provider, provider } from '#core/container.ts'
import { type AppUiLocale, chooseLocale } from '#core/l10n/locale.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { newVoicePlayerProvider } from '#core/platform/sounds.ts'
import { languagePreferenceProvider } from '#features/settings/language-preference.ts'
import { coachCatalogueProvider } from '../catalogue/catalogue.ts'
import { CoachChoice, sharedCoachProvider } from '../catalogue/coach-choice.ts'
import { coachPreferenceServiceProvider } from '../catalogue/coach-service.ts'
import { CoachSpeechAudioPlayer } from './audio-player.ts'
import { CoachLineChoice } from './line-choice.ts'
import { CoachLinePicker } from './line-picker.ts'
import { CoachSpeechController } from './speech-controller.ts'
import { type CoachScene, coachScenes } from './vocabulary.ts'

const problemLinePickerProvider = provider(() => new CoachLinePicker())

const appLocale = (get: Get): AppUiLocale => chooseLocale(get(languagePreferenceProvider).language, navigator.languages)

export interface CoachOfOneGame {
  readonly scene: CoachScene
  readonly coach: string
}

function makeController(get: Get, scene: CoachScene, choice: CoachChoice): CoachSpeechController {
  const lines = new CoachLineChoice(get(coachCatalogueProvider), get(problemLinePickerProvider))
  const audio = new CoachSpeechAudioPlayer(get(newVoicePlayerProvider))
  return new CoachSpeechController(scene, choice, lines, audio, get(lifecycleProvider))
}

const choiceServices = (get: Get) => ({
  preferences: get(preferencesProvider),
  catalogue: get(coachCatalogueProvider),
  coaches: get(coachPreferenceServiceProvider),
})

/**
 * A coach for one game or review alone, who speaks their own language whatever the app's is. Whoever makes it starts it
 * and ends it.
 */
export function newCoachSpeechController(get: Get, { scene, coach }: CoachOfOneGame): CoachSpeechController {
  const locale = get(coachCatalogueProvider).isCoachAvailable(coach, 'zhCn') ? 'zhCn' : 'en'
  return makeController(get, scene, new CoachChoice(scene, locale, choiceServices(get), coach))
}

function sceneProvider(scene: CoachScene): Provider<CoachSpeechController> {
  return provider((get) => {
    const services = { ...choiceServices(get), shared: get(sharedCoachProvider) }
    const choice = new CoachChoice(scene, appLocale(get), services)
    const controller = makeController(get, scene, choice)
    controller.start()
    reaction(() => appLocale(get), choice.applyLocaleChange)
    return controller
  })
}

const controllers = Object.fromEntries(
  Object.keys(coachScenes).map((scene) => [scene, sceneProvider(scene as CoachScene)]),
) as Readonly<Record<CoachScene, Provider<CoachSpeechController>>>

/** The coach of a scene: one for the whole app. */
export const coachSpeechControllerFor = (scene: CoachScene): Provider<CoachSpeechController> => controllers[scene]
