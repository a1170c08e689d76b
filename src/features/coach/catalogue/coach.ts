import { optionalTextForm } from '#core/json.ts'
import { type AppUiLocale, type CourseContentLocale, contentLocaleOf } from '#core/l10n/locale.ts'

/** Somebody who teaches. The names are those that players see; the language is the one that the coach speaks. */
export interface CoachProfile {
  readonly id: string
  readonly nameZh: string
  readonly nameEn: string
  readonly taglineZh: string
  readonly taglineEn: string
  readonly language: CourseContentLocale
  readonly gender: 'female' | 'male'
  /** As CSS writes it. */
  readonly accentColor: string
  readonly voiceId?: string | undefined
  readonly avatarUrl?: string | undefined
  /** Empty for a coach that the app knows from the server alone. */
  readonly portraitAsset: string
}

/** The coaches that come with the app. Their order decides who is the first choice in a language. */
export const builtInCoaches: readonly CoachProfile[] = [
  {
    id: 'mia',
    nameZh: 'Mia',
    nameEn: 'Mia',
    taglineZh: '轻声相伴，认真走好每一步',
    taglineEn: 'A gentle voice, a careful move',
    language: 'zhCn',
    gender: 'female',
    accentColor: '#81b64c',
    voiceId: 'voice_zh_female_qianqian',
    portraitAsset: '/assets/coach/coach_mia.png',
  },
  {
    id: 'ethan',
    nameZh: 'Ethan',
    nameEn: 'Ethan',
    taglineZh: '形正势顺，勿骄勿躁',
    taglineEn: 'Shape first. No rush.',
    language: 'zhCn',
    gender: 'male',
    accentColor: '#5c6bc0',
    voiceId: 'voice_zh_male_ruyayichen',
    portraitAsset: '/assets/coach/coach_ethan.png',
  },
  {
    id: 'spark',
    nameZh: 'Spark',
    nameEn: 'Spark',
    taglineZh: '爽快过关，连胜起飞',
    taglineEn: 'Clear fast. Streak hard.',
    language: 'en',
    gender: 'female',
    accentColor: '#ff8a65',
    voiceId: 'voice_en_female_myra',
    portraitAsset: '/assets/coach/coach_spark.png',
  },
  {
    id: 'atlas',
    nameZh: 'Atlas',
    nameEn: 'Atlas',
    taglineZh: '读清变化，落子有据',
    taglineEn: 'Read clearly. Play with purpose.',
    language: 'en',
    gender: 'male',
    accentColor: '#2f6f8f',
    voiceId: 'voice_en_male_alberto',
    portraitAsset: '/assets/coach/coach_atlas.png',
  },
]

const formerIds: Readonly<Record<string, string>> = { qi: 'mia', sensei: 'ethan' }

/** A coach's id as stored, sent or typed; undefined for anything that cannot be one. */
export function parseCoachId(raw: unknown): string | undefined {
  const id = optionalTextForm(raw)?.trim()
  return id && /^[a-z][a-z0-9_-]{0,31}$/.test(id) ? (formerIds[id] ?? id) : undefined
}

export const isBuiltIn = (id: string): boolean => builtInCoaches.some((coach) => coach.id === id)

export function builtInProfileOrDefault(id: string): CoachProfile {
  return (
    builtInCoaches.find((coach) => coach.id === id) ?? {
      id,
      nameZh: id,
      nameEn: id,
      taglineZh: '',
      taglineEn: '',
      language: 'en',
      gender: 'female',
      accentColor: builtInCoaches[0]!.accentColor,
      portraitAsset: '',
    }
  )
}

/** What a coach stands for, in a few words. */
export function taglineOfCoach({ taglineZh, taglineEn }: CoachProfile, locale: AppUiLocale): string {
  return contentLocaleOf(locale) === 'zhCn' ? taglineZh : taglineEn
}

/** Chinese readers know a coach by the Chinese name, all others by the English one. */
export function nameOfCoach({ nameZh, nameEn }: CoachProfile, locale: AppUiLocale): string {
  return contentLocaleOf(locale) === 'zhCn' ? nameZh : nameEn
}
