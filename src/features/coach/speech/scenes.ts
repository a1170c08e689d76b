import { reaction } from 'mobx'
import { type Get, type Provider, provider } from '#core/container.ts'
import { newNarrator } from '#core/narrator.ts'
import { lifecycleProvider } from '#core/platform/lifecycle.ts'
import { preferencesProvider } from '#core/platform/preferences.ts'
import { languagePreferenceProvider } from '#features/settings/language-preference.ts'
import { type CoachCatalogue, coachCatalogueProvider } from '../catalogue/catalogue.ts'
import { CoachChoice, sharedCoachProvider } from '../catalogue/coach-choice.ts'
import { coachPreferenceServiceProvider } from '../catalogue/coach-service.ts'
import { GameLines } from './game-lines.ts'
import { CoachLinePicker } from './line-picker.ts'
import { PathLines } from './path-lines.ts'
import { ProblemLines } from './problem-lines.ts'
import { ReviewLines } from './review-lines.ts'
import { GeneralLines, type SceneLines } from './scene-lines.ts'
import { CoachSpeechController } from './speech-controller.ts'
import { type CoachScene, coachScenes } from './vocabulary.ts'

const problemLinePickerProvider = provider(() => new CoachLinePicker())

/** Each scene brings its own lines. */
export const linesOfScene: Readonly<
  Record<CoachScene, (catalogue: CoachCatalogue, saidOfProblems?: CoachLinePicker) => SceneLines>
> = {
  home: (catalogue) => new GeneralLines('home', catalogue),
  learning: (catalogue) => new GeneralLines('learning', catalogue),
  puzzlePath: (catalogue) => new PathLines('puzzlePath', catalogue),
  puzzlePlay: (catalogue, said) => new ProblemLines('puzzlePlay', catalogue, said),
  gameReview: (catalogue) => new ReviewLines('gameReview', catalogue),
  aiGame: (catalogue) => new GameLines('aiGame', catalogue),
}

export interface CoachOfOneGame {
  readonly scene: CoachScene
  readonly coach: string
}

function makeController(get: Get, scene: CoachScene, choice: CoachChoice): CoachSpeechController {
  const lines = linesOfScene[scene](get(coachCatalogueProvider), get(problemLinePickerProvider))
  return new CoachSpeechController(scene, choice, lines, newNarrator(get), get(lifecycleProvider))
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
    const language = get(languagePreferenceProvider)
    const choice = new CoachChoice(scene, language.locale, services)
    const controller = makeController(get, scene, choice)
    controller.start()
    reaction(() => language.locale, choice.applyLocaleChange)
    return controller
  })
}

const controllers = Object.fromEntries(
  Object.keys(coachScenes).map((scene) => [scene, sceneProvider(scene as CoachScene)]),
) as Readonly<Record<CoachScene, Provider<CoachSpeechController>>>

/** The coach of a scene: one for the whole app. */
export const coachSpeechControllerFor = (scene: CoachScene): Provider<CoachSpeechController> => controllers[scene]
