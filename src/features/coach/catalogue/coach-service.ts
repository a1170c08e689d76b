import { provider } from '#core/container.ts'
import { FormatError, isJsonMap, type JsonMap, optionalInt, trimmedText } from '#core/json.ts'
import { type AppUiLocale, appUiLocales, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { resolveMediaUrl } from '#core/net/media-url.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type CoachScene, coachScenes, defaultExpressionForEvent, expressionFromName } from '../speech/vocabulary.ts'
import { type CatalogueEntry, type CoachCatalogue, type CoachLine, coachCatalogueProvider } from './catalogue.ts'
import { builtInProfileOrDefault, type CoachProfile, parseCoachId } from './coach.ts'

const coachesOperation = gql`
  query coaches($scene: CoachScene!, $appLocale: AppLocale!) {
    coaches(scene: $scene, appLocale: $appLocale) {
      slug name tagline locale coachLocale resolvedDisplayLocale gender accentColor avatarUrl
      voice { voiceId }
      lines { event targetType targetKey text expression weight audio { url hash voiceId role locale } }
    }
  }`

const coachPreferenceOperation = gql`
  query coachPreference($scene: CoachScene!, $appLocale: AppLocale!) {
    coachPreference(scene: $scene, appLocale: $appLocale) { coachSlug }
  }`

const updateCoachPreferenceOperation = gql`
  mutation updateCoachPreference($input: UpdateCoachPreferenceInput!) {
    updateCoachPreference(input: $input) { coachSlug }
  }`

function requireText(map: JsonMap, key: string): string {
  const text = trimmedText(map[key])
  if (text === undefined) throw new FormatError(`Missing ${key}`)
  return text
}

function chosen<T>(table: Readonly<Record<string, T>>, value: unknown, what: string): T {
  const found = typeof value === 'string' && Object.hasOwn(table, value) ? table[value] : undefined
  if (found === undefined) throw new FormatError(`Unknown ${what}`)
  return found
}

const languages = { ZH_CN: 'zhCn', EN: 'en' } as const
const genders = { FEMALE: 'female', MALE: 'male' } as const

/** Colours come with or without "#", and with their alpha in front, where CSS has it at the end. */
export function parseAccentColor(text: string | undefined): string | undefined {
  const digits = text?.replace('#', '').toLowerCase()
  if (!digits || !/^([0-9a-f]{2})?[0-9a-f]{6}$/.test(digits)) return undefined
  return digits.length === 6 ? `#${digits}` : `#${digits.slice(2)}${digits.slice(0, 2)}`
}

/** KEY_MOVE is keyMove. */
const camelCase = (name: string) => name.toLowerCase().replace(/_(.)/g, (_, letter: string) => letter.toUpperCase())

/** Talks to the backend about who teaches, and whom a player has chosen. */
export class CoachPreferenceService {
  constructor(
    private readonly api: ApiClient,
    private readonly catalogue: CoachCatalogue,
  ) {}

  /** Puts the coaches of a scene and language into the catalogue; an answer with a fault in it changes nothing there. */
  async fetchCoachCatalogue(scene: CoachScene, locale: AppUiLocale): Promise<void> {
    const entries = await runGraphQlRequest(this.api, coachesOperation, {
      variables: { scene: coachScenes[scene], appLocale: appUiLocales[locale].wireValue },
      parse: (value) => this.readCoaches(value, locale),
    })
    this.catalogue.ingestCoachCatalogue(entries, locale, scene)
  }

  async fetchCoachPreference(scene: CoachScene, locale: AppUiLocale): Promise<string | undefined> {
    return runGraphQlRequest(this.api, coachPreferenceOperation, {
      variables: { scene: coachScenes[scene], appLocale: appUiLocales[locale].wireValue },
      parse(value) {
        if (!isJsonMap(value)) throw new FormatError('Invalid coach preference')
        return parseCoachId(requireText(value, 'coachSlug'))
      },
    })
  }

  async saveCoachPreference(scene: CoachScene, coachSlug: string, locale: AppUiLocale): Promise<void> {
    await runGraphQlRequest(this.api, updateCoachPreferenceOperation, {
      variables: { input: { scene: coachScenes[scene], appLocale: appUiLocales[locale].wireValue, coachSlug } },
      parse: () => {},
    })
  }

  private readCoaches(value: unknown, locale: AppUiLocale): readonly CatalogueEntry[] {
    if (!Array.isArray(value) || !value.every(isJsonMap)) throw new FormatError('Invalid coach list')
    const expected = courseContentLocales[contentLocaleOf(locale)].wireValue
    const displayed: readonly string[] = [appUiLocales[locale].wireValue, expected]
    return value.flatMap((coach) => {
      const { voice, lines } = coach
      if (!isJsonMap(voice) || !Array.isArray(lines) || !lines.every(isJsonMap)) {
        throw new FormatError('Invalid typed coach payload')
      }
      const slug = requireText(coach, 'slug')
      const isInPlace =
        requireText(coach, 'coachLocale') === expected &&
        displayed.includes(requireText(coach, 'resolvedDisplayLocale'))
      if (!isInPlace) throw new FormatError('COACH_LOCALE_MISMATCH')
      const id = parseCoachId(slug)
      if (!id) return []
      const profile = this.readProfile(id, coach, requireText(voice, 'voiceId'), locale)
      return { profile, lines: lines.map((line) => this.readLine(line, profile)) }
    })
  }

  private readProfile(id: string, coach: JsonMap, voiceId: string, locale: AppUiLocale): CoachProfile {
    const known = builtInProfileOrDefault(id)
    const name = requireText(coach, 'name')
    const tagline = trimmedText(coach.tagline)
    const inItsLanguage =
      contentLocaleOf(locale) === 'zhCn'
        ? { nameZh: name, taglineZh: tagline ?? known.taglineZh }
        : { nameEn: name, taglineEn: tagline ?? known.taglineEn }
    return {
      ...known,
      ...inItsLanguage,
      language: chosen(languages, coach.locale, 'CoachLocale'),
      gender: chosen(genders, coach.gender, 'CoachGender'),
      accentColor: parseAccentColor(trimmedText(coach.accentColor)) ?? known.accentColor,
      voiceId,
      avatarUrl: resolveMediaUrl(coach.avatarUrl, this.apiOrigin),
    }
  }

  private readLine(line: JsonMap, coach: CoachProfile): CoachLine {
    const event = camelCase(requireText(line, 'event'))
    return {
      event,
      targetType: requireText(line, 'targetType'),
      targetKey: trimmedText(line.targetKey) ?? '',
      text: requireText(line, 'text'),
      expression: expressionFromName(requireText(line, 'expression').toLowerCase()) ?? defaultExpressionForEvent(event),
      weight: optionalInt(line.weight, 'weight') ?? 100,
      audioSource: isJsonMap(line.audio) ? this.readRecording(line.audio, coach) : undefined,
    }
  }

  /** A line is never heard in another's voice or language. */
  private readRecording(audio: JsonMap, coach: CoachProfile): string | undefined {
    const source = resolveMediaUrl(requireText(audio, 'url'), this.apiOrigin)
    const isOwn =
      requireText(audio, 'voiceId') === coach.voiceId &&
      chosen(languages, audio.locale, 'CoachLocale') === coach.language &&
      requireText(audio, 'role') === 'COACH_SPEECH'
    return isOwn && trimmedText(audio.hash) && this.isTrusted(source) ? source : undefined
  }

  private isTrusted(source: string | undefined): boolean {
    return source !== undefined && (/^(asset|https):/.test(source) || new URL(source).origin === this.apiOrigin)
  }

  private get apiOrigin(): string {
    return this.api.region.value.apiOrigin
  }
}

export const coachPreferenceServiceProvider = provider(
  (get) => new CoachPreferenceService(get(apiClientProvider), get(coachCatalogueProvider)),
)
