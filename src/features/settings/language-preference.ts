import { makeAutoObservable, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { type JsonMap, optionalText, readMap, trimmedText } from '#core/json.ts'
import { type AppUiLocale, chooseLocale, type LanguageSetting } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { isOffline } from '#core/net/explain.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { updateProfile } from '#features/account/profile-update.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { readVersion } from '#features/account/viewer.ts'

const key = 'settings.language'
/** Whose account has not heard of the choice: there was no network, or the app was closed at once. */
const untoldKey = 'settings.language.untold'

const spellings: readonly (readonly [RegExp, LanguageSetting])[] = [
  [/^system$/, 'system'],
  [/^zh-(hant|tw|hk|mo)/, 'zh_Hant'],
  [/^zh(-|$)/, 'zh'],
  [/^en(-|$)/, 'en'],
  [/^ja(-|$)/, 'ja'],
  [/^ko(-|$)/, 'ko'],
]

/** Reads the spellings of the server, of devices and of stored settings. */
export function normaliseAppLanguage(text: string | undefined): LanguageSetting | undefined {
  const tag = text?.trim().toLowerCase().replaceAll('_', '-') ?? ''
  return spellings.find(([form]) => form.test(tag))?.[1]
}

const serverNames: Partial<Record<LanguageSetting, string>> = { zh: 'zh-CN', zh_Hant: 'zh-TW' }

const viewerOperation = gql`
  query viewer { viewer { displayName biography preferredLanguage profileVersion } }
`

/** The player's choice of language. It holds on this device, and a signed-in player's account knows it too. */
export class LanguagePreference {
  language: LanguageSetting = 'system'

  private readonly syncs = new CurrentRun()

  constructor(
    private readonly preferences: Preferences,
    private readonly api: ApiClient,
    private readonly session: Pick<SessionController, 'viewer' | 'replaceViewer'>,
    private deviceTags: readonly string[] = [],
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** What the app speaks: the chosen language, or that of the device. */
  get locale(): AppUiLocale {
    return chooseLocale(this.language, this.deviceTags)
  }

  readDevice() {
    this.deviceTags = navigator.languages
  }

  async load() {
    const stored = normaliseAppLanguage(await this.preferences.readText(key))
    runInAction(() => {
      this.language = stored ?? 'system'
    })
  }

  /** Changes the language at once; when the account refuses it, the old one comes back and the refusal is thrown. */
  async setPreferredLanguage(text: string) {
    const old = this.language
    const wanted = normaliseAppLanguage(text)
    if (!wanted || wanted === old) return
    this.syncs.cancel()
    await this.use(wanted)
    const { viewer } = this.session
    if (!viewer) return
    await this.preferences.write(untoldKey, viewer.id)
    try {
      await this.tellAccount(wanted)
    } catch (error) {
      if (isOffline(error)) return
      if (this.language === wanted) {
        await this.preferences.remove(untoldKey)
        await this.use(old)
      }
      throw error
    }
  }

  /** Tells the account what was chosen without a network; answers whether there was something to tell. */
  async tellUntold(): Promise<boolean> {
    const { viewer } = this.session
    const chooser = viewer && (await this.preferences.readText(untoldKey))
    if (!chooser) return false
    if (chooser !== viewer.id) {
      // Somebody else is here, with a language of their own.
      await this.preferences.remove(untoldKey)
      return false
    }
    await this.tellAccount(this.language)
    return true
  }

  /** Takes over what the account says; a profile that says nothing usable is asked for again, and then left alone. */
  async syncAppLanguageFromViewer(preferredLanguage: string | undefined) {
    const isCurrent = this.syncs.begin()
    try {
      if (await this.tellUntold()) return
      const language =
        normaliseAppLanguage(preferredLanguage) ??
        normaliseAppLanguage(trimmedText((await this.fetchViewerLanguageFields()).preferredLanguage))
      if (!isCurrent()) return
      if (language) await this.use(language)
      else await this.tellNewAccount()
    } catch {
      // The language in use is as good as any until the account can be asked.
    }
  }

  /** Who chose a language as a guest and then registered keeps it. An older account may belong to somebody else here. */
  private async tellNewAccount() {
    const { viewer } = this.session
    if (!viewer || viewer.rankConfigured || this.language === 'system') return
    await this.preferences.write(untoldKey, viewer.id)
    await this.tellAccount(this.language)
  }

  private async use(language: LanguageSetting) {
    this.language = language
    await this.preferences.write(key, language)
  }

  private fetchViewerLanguageFields(): Promise<JsonMap> {
    return runGraphQlRequest(this.api, viewerOperation, {
      parse: (value) => readMap(value),
    })
  }

  private async tellAccount(language: LanguageSetting) {
    const { displayName, biography, profileVersion } = await this.fetchViewerLanguageFields()
    const profile = {
      displayName: optionalText(displayName, 'displayName') ?? '',
      biography: optionalText(biography, 'biography') ?? null,
      preferredLanguage: serverNames[language] ?? language,
      expectedVersion: readVersion(profileVersion),
    }
    const viewer = await updateProfile(this.api, profile, { silent: true })
    if (normaliseAppLanguage(viewer.preferredLanguage) !== language) {
      throw new Error('Server returned a different preferred language')
    }
    if (this.language === language) await this.preferences.remove(untoldKey)
    if (viewer.id === this.session.viewer?.id) this.session.replaceViewer(viewer)
  }
}

export const languagePreferenceProvider = provider(
  (get) =>
    new LanguagePreference(
      get(preferencesProvider),
      get(apiClientProvider),
      get(sessionControllerProvider),
      navigator.languages,
    ),
)
