import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { type AppUiLocale, appLocalizationsForLocale, appUiLocales, chooseLocale } from '#core/l10n/locale.ts'
import { type Reconnection, reconnectionProvider } from '#core/platform/reconnection.ts'
import { type LanguagePreference, languagePreferenceProvider } from '#features/settings/language-preference.ts'
import type { Language } from '#ui/texts.ts'

/** The language on the screen: follows the setting and the device, and changes when the texts are there. */
export class AppLanguage {
  current: Language | undefined = undefined
  private deviceTags = navigator.languages
  private readonly loads = new CurrentRun()

  constructor(
    private readonly preference: Pick<LanguagePreference, 'language'>,
    private readonly reconnection: Reconnection,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get locale(): AppUiLocale {
    return chooseLocale(this.preference.language, this.deviceTags)
  }

  async load() {
    const isCurrent = this.loads.begin()
    const { locale } = this
    const texts = await appLocalizationsForLocale(locale)
    if (!isCurrent()) return
    runInAction(() => {
      this.current = { locale, texts }
    })
    document.documentElement.lang = appUiLocales[locale].tag
  }

  start() {
    const readDevice = () =>
      runInAction(() => {
        this.deviceTags = navigator.languages
      })
    window.addEventListener('languagechange', readDevice)
    // Texts that don't come leave the old language standing, until they can be had.
    const load = () => void this.load().catch(() => {})
    const stops = [
      reaction(() => this.locale, load),
      this.reconnection.listen(() => {
        if (this.current?.locale !== this.locale) load()
      }),
    ]
    return () => {
      window.removeEventListener('languagechange', readDevice)
      for (const stop of stops) stop()
    }
  }
}

export const appLanguageProvider = provider(
  (get) => new AppLanguage(get(languagePreferenceProvider), get(reconnectionProvider)),
)
