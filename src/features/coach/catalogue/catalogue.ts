import { makeAutoObservable, observable } from 'mobx'
import { provider } from '#core/container.ts'
import { type AppUiLocale, type CourseContentLocale, contentLocaleOf } from '#core/l10n/locale.ts'
import {
  type CoachEvent,
  type CoachScene,
  type CoachUtterance,
  coachEvents,
  defaultExpressionForEvent,
} from '../speech/vocabulary.ts'
import { builtInLines } from './built-in-lines.ts'
import { builtInCoaches, builtInProfileOrDefault, type CoachProfile, isBuiltIn } from './coach.ts'

/** A line that the server or a file of the app gives a coach for one scene. */
export interface CoachLine extends CoachUtterance {
  /** The wire name of a `CoachEvent`, or "maxim". */
  readonly event: string
  /** GLOBAL, TOPIC, SEGMENT, MOVE … */
  readonly targetType: string
  /** Empty for a line that always fits its event. */
  readonly targetKey: string
  readonly weight: number
}

export interface CatalogueEntry {
  readonly profile: CoachProfile
  readonly lines: readonly CoachLine[]
}

/** Lines may be templates; such a one can only be said once its blanks are filled. */
export const hasBlanks = (text: string): boolean => /[{}]/.test(text)

const isGeneral = (line: CoachLine, event: CoachEvent): boolean =>
  line.event === coachEvents[event].wireName && !line.targetKey && !hasBlanks(line.text)

const linesKey = (scene: CoachScene, coach: string, locale: AppUiLocale) =>
  `${scene}:${coach}:${contentLocaleOf(locale)}`

/** Which coaches there are in a language, and what they have to say. */
export class CoachCatalogue {
  private readonly offered = observable.map<AppUiLocale, readonly CoachProfile[]>({}, { deep: false })
  /** As last heard, in whatever language. */
  private readonly known = observable.map<string, CoachProfile>({}, { deep: false })
  private readonly lines = observable.map<string, readonly CoachLine[]>({}, { deep: false })
  private readonly reviewGuidance = observable.map<string, readonly CoachLine[]>({}, { deep: false })

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Takes what the server offers in a language. Whoever is no longer among them loses the scene's lines. */
  ingestCoachCatalogue(entries: readonly CatalogueEntry[], locale: AppUiLocale, scene: CoachScene) {
    for (const { id } of [...builtInCoaches, ...this.known.values()]) this.lines.set(linesKey(scene, id, locale), [])
    for (const { profile, lines } of entries) {
      this.known.set(profile.id, profile)
      this.lines.set(linesKey(scene, profile.id, locale), lines)
    }
    this.offered.set(
      locale,
      entries.map(({ profile }) => profile),
    )
  }

  /** Until the server has been heard, the coaches of the app. */
  availableCoaches(locale: AppUiLocale): readonly CoachProfile[] {
    const language = contentLocaleOf(locale)
    return (this.offered.get(locale) ?? builtInCoaches).filter((coach) => coach.language === language)
  }

  isCoachAvailable(id: string, locale: AppUiLocale): boolean {
    return this.availableCoaches(locale).some((coach) => coach.id === id)
  }

  defaultCoachFor(locale: AppUiLocale): string {
    const language = contentLocaleOf(locale)
    const first = this.availableCoaches(locale)[0] ?? builtInCoaches.find((coach) => coach.language === language)!
    return first.id
  }

  /** How a coach is shown; one of the app's own is never shown as another language knows them. */
  coachEntryForLocale(id: string, locale: AppUiLocale): CoachProfile {
    const offered = this.offered.get(locale)?.find((coach) => coach.id === id)
    return offered ?? (isBuiltIn(id) ? undefined : this.known.get(id)) ?? builtInProfileOrDefault(id)
  }

  /** Undefined until the server has given the scene's lines. */
  sceneLines(scene: CoachScene, coach: string, locale: AppUiLocale): readonly CoachLine[] | undefined {
    return this.lines.get(linesKey(scene, coach, locale))
  }

  /** Lines for reviews that come with the app; the server's go before them. */
  registerReviewGuidance(coach: string, language: CourseContentLocale, lines: readonly CoachLine[]) {
    this.reviewGuidance.set(`${coach}:${language}`, lines)
  }

  reviewLines(coach: string, locale: AppUiLocale): readonly CoachLine[] {
    const guidance = this.reviewGuidance.get(`${coach}:${contentLocaleOf(locale)}`)
    return this.sceneLines('gameReview', coach, locale) ?? guidance ?? []
  }

  /** What a coach says to an event when nothing more is known about it. */
  generalLines(scene: CoachScene, coach: string, locale: AppUiLocale, event: CoachEvent): readonly CoachLine[] {
    const own = this.sceneLines(scene, coach, locale)?.filter((line) => isGeneral(line, event)) ?? []
    if (own.length) return own
    return builtInLines(coach, contentLocaleOf(locale), event).map((text) =>
      this.lineWithText(scene, coach, locale, event, text),
    )
  }

  /** A text of the app, with the face and the recording that the server knows for it. */
  lineWithText(scene: CoachScene, coach: string, locale: AppUiLocale, event: CoachEvent, text: string): CoachLine {
    const { wireName } = coachEvents[event]
    const isSame = (line: CoachLine) => line.event === wireName && line.text === text
    const here = this.sceneLines(scene, coach, locale)?.find(isSame)
    const { expression, audioSource } = here ?? this.sceneLines('puzzlePlay', coach, locale)?.find(isSame) ?? {}
    return {
      event: wireName,
      targetType: 'GLOBAL',
      targetKey: '',
      text,
      expression: expression ?? defaultExpressionForEvent(wireName),
      weight: here?.weight ?? 1,
      audioSource,
    }
  }
}

export const coachCatalogueProvider = provider(() => new CoachCatalogue())
