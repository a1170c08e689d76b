import { fetchCode } from '../fetch-code.ts'
import { FormatError } from '../json.ts'
import type { AppLocalizations } from './table.ts'

/** The five languages of the interface, each with the server's name for it and its language tag. */
export const appUiLocales = {
  zhCn: { wireValue: 'ZH_CN', tag: 'zh-CN' },
  zhTw: { wireValue: 'ZH_TW', tag: 'zh-TW' },
  en: { wireValue: 'EN', tag: 'en' },
  ja: { wireValue: 'JA', tag: 'ja' },
  ko: { wireValue: 'KO', tag: 'ko' },
} as const

export type AppUiLocale = keyof typeof appUiLocales

/** Lessons, courses and coach speech exist in two languages only. */
export const courseContentLocales = {
  zhCn: { wireValue: 'ZH_CN', tag: 'zh-CN' },
  en: { wireValue: 'EN', tag: 'en' },
} as const

export type CourseContentLocale = keyof typeof courseContentLocales

const forms: readonly (readonly [RegExp, AppUiLocale])[] = [
  [/^ZH$|^ZH_CN/, 'zhCn'],
  [/^ZH_(HANT|TW|HK|MO)/, 'zhTw'],
  [/^EN(_|$)/, 'en'],
  [/^JA(_|$)/, 'ja'],
  [/^KO(_|$)/, 'ko'],
]

/** Reads the spellings of the server and of stored settings. */
export function parseAppUiLocale(text: string): AppUiLocale {
  const code = text.trim().replaceAll('-', '_').toUpperCase()
  const found = forms.find(([form]) => form.test(code))
  if (!found) throw new FormatError(`Unsupported AppLocale: ${text}`)
  return found[1]
}

export function contentLocaleOf(locale: AppUiLocale): CourseContentLocale {
  return locale === 'zhCn' || locale === 'zhTw' ? 'zhCn' : 'en'
}

/** The language setting of the app. */
const languageSettings = ['system', 'zh', 'zh_Hant', 'en', 'ja', 'ko'] as const

export type LanguageSetting = (typeof languageSettings)[number]

const localeOfSetting: Record<Exclude<LanguageSetting, 'system'>, AppUiLocale> = {
  zh: 'zhCn',
  zh_Hant: 'zhTw',
  en: 'en',
  ja: 'ja',
  ko: 'ko',
}

/** The setting decides; "system" takes the first of the device's languages that the app speaks, else English. */
export function chooseLocale(setting: LanguageSetting, deviceTags: readonly string[]): AppUiLocale {
  if (setting !== 'system') return localeOfSetting[setting]
  for (const tag of deviceTags) {
    const { language, script } = readTag(tag)
    if (language === 'zh') return script === 'Hant' ? 'zhTw' : 'zhCn'
    if (language === 'en' || language === 'ja' || language === 'ko') return language
  }
  return 'en'
}

/** A system that was never told a language calls it "C", which is no tag. */
function readTag(tag: string): Partial<Intl.Locale> {
  try {
    return new Intl.Locale(tag).maximize()
  } catch {
    return {}
  }
}

const tables: Record<AppUiLocale, () => Promise<AppLocalizations>> = {
  zhCn: async () => (await fetchCode(() => import('./messages/zh.ts'))).zh,
  zhTw: async () => (await fetchCode(() => import('./messages/zhHant.ts'))).zhHant,
  en: async () => (await fetchCode(() => import('./messages/en.ts'))).en,
  ja: async () => (await fetchCode(() => import('./messages/ja.ts'))).ja,
  ko: async () => (await fetchCode(() => import('./messages/ko.ts'))).ko,
}

/** Loads the texts of one language; each is a file of its own. */
export function appLocalizationsForLocale(locale: AppUiLocale): Promise<AppLocalizations> {
  return tables[locale]()
}
