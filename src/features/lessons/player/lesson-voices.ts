import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import { type AppUiLocale, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import type { Preferences } from '#core/platform/preferences.ts'
import { type ContentLanguage, contentLanguageOf, type LessonContent } from '../content/lesson.ts'
import { isSpokenBy } from '../content/narration-script.ts'
import type { Speaker } from './question-voice.ts'

export interface LessonVoice {
  readonly id: string
  readonly name: string
}

const names: Readonly<Record<string, Readonly<Record<ContentLanguage, string>>>> = {
  voice_zh_female_qianqian: { en: 'Stella', zh: '茜茜老师' },
  voice_zh_male_qingyang: { en: 'Diego', zh: '青阳老师' },
  voice_de_female_stella: { en: 'Stella', zh: 'Stella' },
  voice_mx_male_diego: { en: 'Diego', zh: 'Diego' },
  voice_zh_female_linxiao: { en: 'Stella', zh: '林潇老师' },
  voice_zh_female_xiaohe: { en: 'Stella', zh: '小何老师' },
}
const usualNames = {
  female: { en: 'Stella', zh: '晓月老师' },
  male: { en: 'Diego', zh: '晨阳老师' },
  neutral: { en: 'Teacher', zh: '老师' },
} as const

function genderOf(voice: string, hint: string | undefined): keyof typeof usualNames {
  const told = hint?.trim().toLowerCase() ?? ''
  if (Object.hasOwn(usualNames, told)) return told as keyof typeof usualNames
  const [, gender] = /[_-](female|male)[_-]/.exec(voice.toLowerCase()) ?? []
  return (gender as 'female' | 'male' | undefined) ?? 'neutral'
}

/** The voices in which a coach can read a lesson. */
export function lessonVoices(
  { media }: Pick<LessonContent, 'media'>,
  coachId: string,
  language: ContentLanguage,
): readonly LessonVoice[] {
  const found = new Map<string, LessonVoice>()
  for (const asset of media.values()) {
    if (asset.type !== 'audio') continue
    for (const variant of asset.variants.values()) {
      const id = variant.voice?.trim()
      if (!id || found.has(id) || !isSpokenBy(asset, variant, { language, coachId })) continue
      found.set(id, { id, name: (names[id] ?? usualNames[genderOf(id, variant.gender)])[language] })
    }
  }
  return [...found.values()]
}

/** Which voice a player wants to hear in a lesson; of each coach another one. */
export class VoiceChoice {
  /** Undefined: the coach's own. */
  chosen: string | undefined
  private readonly loads = new CurrentRun()

  constructor(
    private readonly preferences: Preferences,
    private readonly lessonKey: string,
    private readonly locale: AppUiLocale,
    private readonly speaker: () => Speaker,
    private readonly lesson: () => Pick<LessonContent, 'media'> | undefined,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    const stop = reaction(() => this.voices, this.load, { fireImmediately: true })
    return () => {
      stop()
      this.loads.cancel()
    }
  }

  get voices(): readonly LessonVoice[] {
    const lesson = this.lesson()
    return lesson ? lessonVoices(lesson, this.coach, contentLanguageOf(this.locale)) : []
  }

  /** The one that is heard. */
  get current(): LessonVoice | undefined {
    const { voices, chosen } = this
    const find = (wanted: string | undefined) => voices.find(({ id }) => id === wanted)
    return find(chosen) ?? find(this.speaker().fallbackVoice) ?? voices[0]
  }

  private get coach(): string {
    return this.speaker().coachId ?? ''
  }

  private get key(): string {
    return `${this.lessonKey}:voice:${this.coach}`
  }

  private get localeKey(): string {
    return `${this.key}:${courseContentLocales[contentLocaleOf(this.locale)].wireValue}`
  }

  private async load(): Promise<void> {
    const isCurrent = this.loads.begin()
    const { preferences, key, localeKey, voices } = this
    this.chosen = undefined
    if (voices.length < 2) return
    // An earlier app kept one for all languages.
    const kept = (await preferences.readText(localeKey)) ?? (await preferences.readText(key))
    if (!isCurrent() || !voices.some(({ id }) => id === kept)) return
    runInAction(() => {
      this.chosen = kept
    })
  }

  choose(voice: string): void {
    this.loads.cancel()
    this.chosen = voice
    void this.preferences.write(this.localeKey, voice).catch(() => {})
  }
}
