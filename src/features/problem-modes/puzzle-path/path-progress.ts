import { provider } from '#core/container.ts'
import { isJsonMap, type JsonMap } from '#core/json.ts'
import { type AppUiLocale, appUiLocales, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import { type Files, filesProvider } from '#core/platform/files.ts'
import { type Preferences, type PreferenceValue, preferencesProvider } from '#core/platform/preferences.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { type MapStep, teachingSlugsOf } from './path-steps.ts'

const contentWireOf = (locale: AppUiLocale) => courseContentLocales[contentLocaleOf(locale)].wireValue

/** What was done before the player had a name counts as theirs. */
const nobody = 'guest'

/**
 * What this device remembers of a player's way: one store for the path and the pages of its steps. English, Japanese and
 * Korean are taught in the same words, and so share it; both kinds of Chinese do, too.
 *
 *     const progress = useService(pathProgressProvider)
 *     await progress.complete(step, locale)
 *     await progress.of(step, locale).markGroupStarted(2)
 */
export class PathProgress {
  constructor(
    private readonly preferences: Preferences,
    private readonly files: Pick<Files, 'inTurn'>,
    private readonly session: Pick<SessionController, 'playerId'>,
  ) {}

  /** Guests have an id as well, and keep it when they register. */
  get owner(): string {
    return this.session.playerId ?? nobody
  }

  private sceneKey(owner: string, language: string, name: string) {
    return `${JSON.stringify(['puzzle-scene-v1', owner, language])}:${name}`
  }

  private ownKey(locale: AppUiLocale, name: string) {
    return this.sceneKey(this.owner, contentWireOf(locale), name)
  }

  /** Earlier versions of the app kept what was done apart for each language of the app. */
  private async readAll(locale: AppUiLocale, name: string): Promise<ReadonlySet<string>> {
    const shared = Object.keys(appUiLocales).filter(
      (other) => contentLocaleOf(other as AppUiLocale) === contentLocaleOf(locale),
    ) as AppUiLocale[]
    const languages = new Set([contentWireOf(locale), ...shared.map((other) => appUiLocales[other].wireValue)])
    const keys = [...new Set([this.owner, nobody])].flatMap((owner) =>
      [...languages].map((language) => this.sceneKey(owner, language, name)),
    )
    const lists = await Promise.all(keys.map((key) => this.preferences.readTexts(key)))
    return new Set(lists.flatMap((list) => list ?? []))
  }

  private add(locale: AppUiLocale, name: string, item: string): Promise<void> {
    return this.change(this.ownKey(locale, name), async (key) => {
      const known = (await this.preferences.readTexts(key)) ?? []
      return known.includes(item) ? undefined : [...known, item]
    })
  }

  /** What changes a value by what it holds waits its turn, in all windows: nothing is lost. */
  private change(key: string, change: (key: string) => Promise<PreferenceValue | undefined>): Promise<void> {
    return this.files.inTurn(key, async () => {
      const value = await change(key)
      if (value !== undefined) await this.preferences.write(key, value)
    })
  }

  /** The keys of the steps that were done here. */
  completed(locale: AppUiLocale): Promise<ReadonlySet<string>> {
    return this.readAll(locale, 'completed')
  }

  complete({ key }: MapStep, locale: AppUiLocale): Promise<void> {
    return this.add(locale, 'completed', key)
  }

  /** The coaches whom the player has met on the path. */
  metCoaches(locale: AppUiLocale): Promise<ReadonlySet<string>> {
    return this.readAll(locale, 'met-coaches')
  }

  meetCoach(coach: string, locale: AppUiLocale): Promise<void> {
    return this.add(locale, 'met-coaches', coach)
  }

  /** Where the path was left. */
  position(locale: AppUiLocale): Promise<number | undefined> {
    return this.preferences.readNumber(this.ownKey(locale, 'position'))
  }

  savePosition(position: number, locale: AppUiLocale): Promise<void> {
    return this.preferences.write(this.ownKey(locale, 'position'), position)
  }

  of({ map, node }: MapStep, locale: AppUiLocale): StepProgress {
    const scope = ['puzzle-path-v2', this.owner, map.releaseId ?? '', node.key, contentWireOf(locale)]
    return new StepProgress(JSON.stringify(scope), teachingSlugsOf(node), {
      read: (key) => this.preferences.readText(key),
      change: (key, change) => this.change(key, change),
    })
  }
}

interface StepStore {
  read(key: string): Promise<string | undefined>
  change(key: string, change: () => Promise<string | undefined>): Promise<void>
}

const groupsIn = (groups: JsonMap, name: 'started' | 'completed'): readonly number[] => {
  const list = groups[name]
  return Array.isArray(list) ? list.filter((group) => Number.isInteger(group)) : []
}

/** What was done on one step: which groups of its practice, and which of its lessons comes next. */
export class StepProgress {
  constructor(
    /** Names everything that is kept of this step. */
    readonly scope: string,
    private readonly slugs: readonly string[],
    private readonly store: StepStore,
  ) {}

  private async read(name: string): Promise<JsonMap> {
    try {
      const value: unknown = JSON.parse((await this.store.read(`${this.scope}:${name}`)) ?? '{}')
      if (isJsonMap(value)) return value
    } catch {}
    // What cannot be read begins anew.
    return {}
  }

  async completedGroups(): Promise<ReadonlySet<number>> {
    return new Set(groupsIn(await this.read('groups'), 'completed'))
  }

  async begunGroups(): Promise<ReadonlySet<number>> {
    const groups = await this.read('groups')
    return new Set([...groupsIn(groups, 'started'), ...groupsIn(groups, 'completed')])
  }

  markGroup(group: number, as: 'started' | 'completed'): Promise<void> {
    return this.store.change(`${this.scope}:groups`, async () => {
      const groups = await this.read('groups')
      const known = groupsIn(groups, as)
      if (known.includes(group)) return undefined
      return JSON.stringify({ ...groups, [as]: [...known, group].toSorted((a, b) => a - b) })
    })
  }

  /** The lesson that was begun, or the one whose turn it is. */
  async teachingSlug(): Promise<string> {
    const { slugs } = this
    const { active, next } = await this.read('selection')
    if (typeof active === 'string' && slugs.includes(active)) return active
    const turn = Number.isInteger(next) ? (next as number) : 0
    return slugs[((turn % slugs.length) + slugs.length) % slugs.length]!
  }

  beginTeaching(slug: string): Promise<void> {
    return this.select({ active: slug, next: this.slugs.indexOf(slug) })
  }

  /** The next visit brings another lesson, where there are several. */
  endTeaching(slug: string): Promise<void> {
    return this.select({ next: (this.slugs.indexOf(slug) + 1) % this.slugs.length })
  }

  private select(selection: JsonMap): Promise<void> {
    return this.store.change(`${this.scope}:selection`, async () => JSON.stringify(selection))
  }
}

export const pathProgressProvider = provider(
  (get) => new PathProgress(get(preferencesProvider), get(filesProvider), get(sessionControllerProvider)),
)
