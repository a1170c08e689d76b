import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { fetchCode } from '#core/fetch-code.ts'
import { type AppUiLocale, appLocalizationsForLocale, appUiLocales } from '#core/l10n/locale.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { type Reconnection, reconnectionProvider } from '#core/platform/reconnection.ts'
import { type LanguagePreference, languagePreferenceProvider } from '#features/settings/language-preference.ts'
import type { Language } from '#ui/texts.ts'

/** The few texts of the page that somebody new sees first. */
const firstTexts: Record<AppUiLocale, () => Promise<AppLocalizations>> = {
  zhCn: async () => (await fetchCode(() => import('#core/l10n/messages/zh.ts?first'))).zh,
  zhTw: async () => (await fetchCode(() => import('#core/l10n/messages/zhHant.ts?first'))).zhHant,
  en: async () => (await fetchCode(() => import('#core/l10n/messages/en.ts?first'))).en,
  ja: async () => (await fetchCode(() => import('#core/l10n/messages/ja.ts?first'))).ja,
  ko: async () => (await fetchCode(() => import('#core/l10n/messages/ko.ts?first'))).ko,
}

/** The language on the screen: follows the setting and the device, and changes when the texts are there. */
export class AppLanguage {
  current: Language | undefined = undefined
  /** On a first visit only the first page can speak, until `complete` has brought the other texts. */
  isComplete = false
  private readonly loads = new CurrentRun()

  constructor(
    private readonly preference: Pick<LanguagePreference, 'locale' | 'readDevice'>,
    private readonly reconnection: Reconnection,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get locale(): AppUiLocale {
    return this.preference.locale
  }

  async load() {
    const isCurrent = this.loads.begin()
    const { locale } = this
    // "look.js" has seen that the device knows nothing yet.
    const isFirst = !this.current && document.documentElement.dataset.visit === 'first'
    const texts = await (isFirst ? firstTexts[locale]() : appLocalizationsForLocale(locale))
    if (!isCurrent()) return
    runInAction(() => {
      this.current = { locale, texts }
      this.isComplete = !isFirst
    })
    document.documentElement.lang = appUiLocales[locale].tag
  }

  async complete() {
    if (!this.isComplete) await this.load()
  }

  start() {
    const { readDevice } = this.preference
    window.addEventListener('languagechange', readDevice)
    // Texts that don't come leave the old language standing, until they can be had.
    const load = () => void this.load().catch(() => {})
    const stops = [
      reaction(() => this.locale, load),
      this.reconnection.listen(() => {
        if (this.current?.locale !== this.locale || !this.isComplete) load()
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
