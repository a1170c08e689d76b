import { makeAutoObservable, runInAction } from 'mobx'
import { inTime } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { Events } from '#core/events.ts'
import { type AppUiLocale, contentLocaleOf } from '#core/l10n/locale.ts'
import type { Preferences } from '#core/platform/preferences.ts'
import { type CoachScene, coachScenes } from '../speech/vocabulary.ts'
import type { CoachCatalogue } from './catalogue.ts'
import { type CoachProfile, parseCoachId } from './coach.ts'
import type { CoachPreferenceService } from './coach-service.ts'

const patience = 3000

const languageName = (locale: AppUiLocale) => (contentLocaleOf(locale) === 'zhCn' ? 'zh_cn' : 'en')

const coachChoiceKey = (locale: AppUiLocale) => `coach_selected_${languageName(locale)}`

/** Once every scene had a choice of its own. */
function formerChoiceKeys(scene: CoachScene, locale: AppUiLocale): readonly string[] {
  const key =
    scene === 'puzzlePath' ? 'puzzle_path_selected_coach' : `coach_selected_${coachScenes[scene].toLowerCase()}`
  return [`${key}_${languageName(locale)}`, key]
}

interface SharedCoach {
  readonly from: CoachChoice
  readonly coach: string
}

/** Tells all scenes whom the player has picked in one of them. */
export const sharedCoachProvider = provider(() => new Events<SharedCoach>())

export interface CoachChoiceServices {
  readonly preferences: Preferences
  readonly catalogue: CoachCatalogue
  readonly coaches: Pick<CoachPreferenceService, 'fetchCoachCatalogue' | 'fetchCoachPreference' | 'saveCoachPreference'>
  /** Absent for a coach who belongs to one game: that one changes nobody, and is changed by nobody. */
  readonly shared?: Events<SharedCoach>
}

/** Who speaks in a scene, and in which language. A choice holds for a language, on this device and for the account. */
export class CoachChoice {
  coach: string
  /** The player's own choice is being looked for. */
  isRestoring = false
  /** Somebody else speaks, or in another language. */
  readonly changes = new Events<void>()

  private readonly restores = new CurrentRun()

  constructor(
    private readonly scene: CoachScene,
    public locale: AppUiLocale,
    private readonly services: CoachChoiceServices,
    coach = 'mia',
  ) {
    this.coach = this.availableOrDefault(coach)
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get profile(): CoachProfile {
    return this.services.catalogue.coachEntryForLocale(this.coach, this.locale)
  }

  /** Who teaches in this language. */
  get coaches(): readonly CoachProfile[] {
    return this.services.catalogue.availableCoaches(this.locale)
  }

  /** Somebody has lent the coach a voice for this scene. */
  get isRecorded(): boolean {
    const lines = this.services.catalogue.sceneLines(this.scene, this.coach, this.locale)
    return lines?.some(({ audioSource }) => audioSource) ?? false
  }

  start() {
    const stopSharing = this.services.shared?.listen(({ from, coach }) => {
      if (from !== this) this.adopt(coach)
    })
    return () => {
      stopSharing?.()
      this.restores.cancel()
    }
  }

  /** Brings back the player's coach. Whatever is picked meanwhile wins. */
  async restoreCoachChoice({ localOnly = false } = {}) {
    const isCurrent = this.restores.begin()
    const { locale } = this
    const { preferences, catalogue, shared } = this.services
    this.isRestoring = true
    try {
      const stored = await preferences.readText(coachChoiceKey(locale))
      const local = parseCoachId(stored ?? (await this.readFormerChoice(locale)))
      const remote = localOnly || !isCurrent() ? undefined : await this.askServer(locale, isCurrent)
      if (!isCurrent()) return
      const wanted = [remote, local].find((id) => id !== undefined && catalogue.isCoachAvailable(id, locale))
      this.become(wanted ?? this.availableOrDefault(this.coach))
      if (wanted && wanted !== stored) await preferences.write(coachChoiceKey(locale), wanted)
      if (wanted && wanted === remote && isCurrent()) shared?.emit({ from: this, coach: wanted })
    } finally {
      runInAction(() => {
        if (isCurrent()) this.isRestoring = false
      })
    }
  }

  async selectCoach(coach: string, { persist = true } = {}) {
    const { locale } = this
    const { preferences, catalogue, coaches, shared } = this.services
    if (!catalogue.isCoachAvailable(coach, locale) || (coach === this.coach && !this.isRestoring)) return
    this.giveUpRestoring()
    this.become(coach)
    if (!persist) return
    shared?.emit({ from: this, coach })
    await preferences.write(coachChoiceKey(locale), coach)
    // The device knows it; the account hears of it when it can.
    await coaches.saveCoachPreference(this.scene, coach, locale).catch(() => {})
  }

  applyLocaleChange(locale: AppUiLocale) {
    if (locale === this.locale) return
    this.locale = locale
    this.coach = this.availableOrDefault(this.coach)
    this.changes.emit()
    this.restoreCoachChoice().catch(() => {})
  }

  /** For a game that has its coach already: only one who no longer teaches is replaced. */
  async checkCoachAgainstCatalogue() {
    const { locale } = this
    const { catalogue, coaches } = this.services
    try {
      await coaches.fetchCoachCatalogue(this.scene, locale)
    } catch {
      return
    }
    const [first] = catalogue.availableCoaches(locale)
    if (locale === this.locale && first && !catalogue.isCoachAvailable(this.coach, locale)) this.become(first.id)
  }

  private adopt(coach: string) {
    if (coach === this.coach || !this.services.catalogue.isCoachAvailable(coach, this.locale)) return
    this.giveUpRestoring()
    this.become(coach)
  }

  private giveUpRestoring() {
    this.restores.cancel()
    this.isRestoring = false
  }

  private become(coach: string) {
    if (coach === this.coach) return
    this.coach = coach
    this.changes.emit()
  }

  private availableOrDefault(coach: string): string {
    const { catalogue } = this.services
    return catalogue.isCoachAvailable(coach, this.locale) ? coach : catalogue.defaultCoachFor(this.locale)
  }

  private async readFormerChoice(locale: AppUiLocale): Promise<string | undefined> {
    for (const key of formerChoiceKeys(this.scene, locale)) {
      const stored = await this.services.preferences.readText(key)
      if (stored !== undefined) return stored
    }
    return undefined
  }

  /** Who teaches now, and whom the account has chosen. A server that is slow or away holds nobody up. */
  private async askServer(locale: AppUiLocale, isCurrent: () => boolean): Promise<string | undefined> {
    const { coaches } = this.services
    const wait = <T>(asked: Promise<T>) => inTime(patience, asked).catch(() => undefined)
    await wait(coaches.fetchCoachCatalogue(this.scene, locale))
    return isCurrent() ? wait(coaches.fetchCoachPreference(this.scene, locale)) : undefined
  }
}
