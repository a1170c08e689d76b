import { pause } from '#core/alarm.ts'
import { provider } from '#core/container.ts'
import { FormatError, isJsonMap, type JsonMap, jsonMapsIn, readList, readMap } from '#core/json.ts'
import { type AppUiLocale, appUiLocales, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import type { Operation } from '#core/net/document.ts'
import { isOffline } from '#core/net/explain.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import { resolveMediaUrl } from '#core/net/media-url.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import type { Outbox } from '#core/outbox.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { outbox } from '#features/account/outbox.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import type { LessonContent } from '../content/lesson.ts'
import { readLessonContent } from '../content/lesson-reader.ts'
import {
  type CourseLesson,
  type LearnCourse,
  type LessonCompletion,
  parseLearnCourse,
  parseLessonCompletion,
} from './course.ts'
import { layoutLearnCourse } from './course-layout.ts'
import { type KnowledgeMap, parseKnowledgeMap, parsePublishedMap } from './knowledge-map.ts'
import { type LearnOfflineStore, learnOfflineStoreProvider, type OfflineKind } from './offline-store.ts'
import {
  completeKnowledgeMapLesson,
  completeLesson,
  courseQuery,
  knowledgeMapLessonQuery,
  knowledgeMapQuery,
  lessonQuery,
  publishedKnowledgeMaps,
} from './operations.ts'

export const courseSlug = 'studio-interactive'

/** A lesson as a step of a map names it. */
export interface KnowledgeMapLessonInput {
  readonly courseSlug: string
  readonly releaseId: string
  readonly nodeKey: string
  readonly lessonSlug: string
}

export interface FinishedLesson {
  readonly slug: string
  readonly lastStep: number
}

/** Each day of learning counts, also with the same lesson. */
const today = () => new Date().toDateString()

/** Lessons that are done. Without a network they wait here, each for its own player. */
export const lessonCompletionsProvider = outbox<FinishedLesson, LessonCompletion>('lessons', {
  operation: completeLesson,
  variables: (input) => ({ input }),
  parse: parseLessonCompletion,
})

/** A lesson that was played on its step of a map. */
export interface FinishedMapLesson extends KnowledgeMapLessonInput {
  readonly lastStep: number
}

/** The same for steps of a map. */
export const mapCompletionsProvider = outbox<FinishedMapLesson, void>('map-lessons', {
  operation: completeKnowledgeMapLesson,
  variables: (input) => ({ input }),
  parse: (value) => {
    if (readMap(value).state !== 'COMPLETED') throw new FormatError('Invalid knowledge map completion')
  },
})

/** Whoever has something on the device waits this long for the server, in milliseconds. */
const patience = 3000

/** Finds a document, by asking for it or on the device. */
type Finder = (kind: OfflineKind, slug: string, locale: AppUiLocale, fetch: () => Promise<unknown>) => Promise<JsonMap>

/** Beside these the device notes the player who asked for them: they tell how far that one has come. */
const personalKinds: readonly OfflineKind[] = ['course', 'knowledge-map']

const playerKey = (kind: OfflineKind, slug: string, language: string) =>
  `learn_offline_player:${kind}:${slug}:${language}`

/** The same for somebody who begins: only the first lesson, or the first step, is open. */
function fromTheBeginning(payload: JsonMap): JsonMap {
  const begin = (list: unknown) =>
    jsonMapsIn(list).map((item, index) => ({ ...item, state: index === 0 ? 'AVAILABLE' : 'LOCKED' }))
  return { ...payload, lessons: begin(payload.lessons), nodes: begin(payload.nodes) }
}

const olderQueue = 'learn_offline_complete_queue_v1'

const olderServer = /Field '(stageJson|encounterJson)' in type 'LessonSegment' is undefined/

const wireOf = (locale: AppUiLocale) => appUiLocales[locale].wireValue
const contentWireOf = (locale: AppUiLocale) => courseContentLocales[contentLocaleOf(locale)].wireValue

/**
 * All content that is learnt from, and the word that a lesson is done. One for the whole app:
 *
 *     const learn = useService(learnRepositoryProvider)
 *     const course = useCourse()
 *     await learn.loadLesson('forest-01', locale)          // at once when the device has it
 *     await learn.loadKnowledgeMaps(locale)                // the puzzle path is one of them
 *     await learn.complete({ slug, lastStep })             // undefined: it waits for the network
 *     await learn.completeOnMap({ nodeKey, …, lastStep })  // the same on a map
 *
 * Where somebody stands in a lesson is kept by `learningProgressProvider`. Exams and exercises ask for their steps with
 * `segmentFragments` (operations.ts) and read them with `readLessonSegment`. Without a network everything comes from the
 * device, as it was last seen.
 */
export class LearnRepository {
  /** Those of the course, by the language that it was last seen in. */
  private readonly lessons = new Map<string, readonly CourseLesson[]>()
  private older: Promise<void> | undefined

  constructor(
    private readonly api: ApiClient,
    private readonly stored: LearnOfflineStore,
    private readonly completions: Pick<Outbox<FinishedLesson, LessonCompletion>, 'add'>,
    private readonly mapCompletions: Pick<Outbox<FinishedMapLesson, void>, 'keep'>,
    private readonly preferences: Pick<Preferences, 'readText' | 'write' | 'remove'>,
    private readonly session: Pick<SessionController, 'playerId'>,
  ) {}

  /** `onLate` hears of the server's course where the device's own had to stand in for it. */
  loadCourse(locale: AppUiLocale, title: string, onLate?: (course: LearnCourse) => void): Promise<LearnCourse> {
    const variables = { slug: courseSlug, appLocale: wireOf(locale) }
    return this.inTime(async (find) => {
      const payload = await find('course', courseSlug, locale, () => this.ask(courseQuery, variables))
      const course = parseLearnCourse(payload)
      this.lessons.set(contentWireOf(locale), course.lessons)
      return layoutLearnCourse(course, title)
    }, onLate)
  }

  /** All maps that are published. */
  loadKnowledgeMaps(
    locale: AppUiLocale,
    onLate?: (maps: readonly KnowledgeMap[]) => void,
  ): Promise<readonly KnowledgeMap[]> {
    return this.inTime((find) => this.findKnowledgeMaps(locale, find), onLate)
  }

  private async findKnowledgeMaps(locale: AppUiLocale, find: Finder): Promise<readonly KnowledgeMap[]> {
    const listSlug = 'published'
    const catalogue = await find('knowledge-maps', listSlug, locale, async () => {
      const maps = readList(await this.ask(publishedKnowledgeMaps, { appLocale: wireOf(locale) }))
      // Kept like everything else, it needs a name and an edition: those of its newest map.
      const [newest] = maps.map((map) => readMap(map)).toSorted((a, b) => Number(b.releaseNo) - Number(a.releaseNo))
      const { releaseNo: contentRevision, packageDigestSha256: checksumSha256, resolvedContentLocale } = newest ?? {}
      const edition = {
        contentRevision,
        checksumSha256,
        resolvedContentLocale: resolvedContentLocale ?? contentWireOf(locale),
      }
      return { slug: listSlug, ...edition, maps }
    })
    return Promise.all(
      readList(catalogue.maps).map(async (entry) => {
        const { slug, releaseId } = parsePublishedMap(readMap(entry))
        const variables = { slug, appLocale: wireOf(locale) }
        const map = parseKnowledgeMap(
          await find('knowledge-map', slug, locale, () => this.ask(knowledgeMapQuery, variables)),
        )
        if (map.releaseId !== releaseId) throw new FormatError('Knowledge map release changed while loading')
        return map
      }),
    )
  }

  /** What the device has is there at once while the course knows nothing newer, and made new behind it. */
  async loadLesson(slug: string, locale: AppUiLocale): Promise<LessonContent> {
    const fetch = () => this.askLesson(lessonQuery, { slug, appLocale: wireOf(locale) })
    return this.openLesson(slug, locale, fetch)
  }

  loadMapLesson(input: KnowledgeMapLessonInput, locale: AppUiLocale): Promise<LessonContent> {
    const fetch = () => this.askLesson(knowledgeMapLessonQuery, { input, appLocale: wireOf(locale) })
    return this.openLesson(input.lessonSlug, locale, fetch)
  }

  private async openLesson(slug: string, locale: AppUiLocale, fetch: () => Promise<unknown>) {
    const fresh = () => this.inTime((find) => find('lesson', slug, locale, fetch))
    const kept = await this.copyOf(slug, locale)
    if (!kept) return readLessonContent(await fresh())
    void fresh().catch(() => {})
    return readLessonContent(kept)
  }

  /** A lesson as the device keeps it, unless the course knows a newer one. Those of maps may be in no course. */
  private async copyOf(slug: string, locale: AppUiLocale): Promise<JsonMap | undefined> {
    const language = contentWireOf(locale)
    const read = (kind: OfflineKind, slug: string) => this.stored.read(kind, slug, language).catch(() => undefined)
    const kept = await read('lesson', slug)
    if (!kept) return undefined
    const lessons = this.lessons.get(language) ?? parseLearnCourse((await read('course', courseSlug)) ?? {}).lessons
    const newest = lessons.find((lesson) => lesson.slug === slug)?.contentRevision ?? 0
    return newest <= Number(kept.revisionNo) ? kept : undefined
  }

  /** Brings a lesson to the device before somebody opens it. */
  async prepareLesson(slug: string, locale: AppUiLocale): Promise<void> {
    if (await this.copyOf(slug, locale)) return
    await this.loadLesson(slug, locale).catch(() => {})
  }

  /**
   * Tells the server, which opens what comes next. Undefined while it waits for the network. What the device notes of it
   * by itself waits for `onKept`.
   */
  async complete(lesson: FinishedLesson, onKept?: () => void): Promise<LessonCompletion | undefined> {
    // Done twice on a day while it waits, it is told once.
    const settled = await this.completions.add(lesson, `${lesson.slug} ${today()}`, onKept)
    this.older ??= this.sendOlderQueue().catch(() => {})
    if (settled?.refusal) throw settled.refusal
    return settled?.answer
  }

  /** What an earlier app has left waiting for a network. */
  private async sendOlderQueue(): Promise<void> {
    const text = await this.preferences.readText(olderQueue)
    if (!text) return
    for (const { lessonSlug: slug, lastStepIndex: lastStep } of jsonMapsIn(JSON.parse(text))) {
      if (typeof slug === 'string' && typeof lastStep === 'number') await this.completions.add({ slug, lastStep }, slug)
    }
    // Told twice they count once, should the app end before.
    await this.preferences.remove(olderQueue)
  }

  /** A step of a map is done. Without a network it waits as well, and lies on the device when this is over. */
  async completeOnMap(lesson: FinishedMapLesson): Promise<void> {
    await this.mapCompletions.keep(lesson, `${lesson.releaseId} ${lesson.nodeKey} ${lesson.lessonSlug} ${today()}`)
  }

  /** A recording: the device's own copy, else its whole address. */
  async findAudio(address: string): Promise<string | Blob | undefined> {
    const url = resolveMediaUrl(address, this.api.region.value.apiOrigin)
    return url && ((await this.stored.findAsset(url).catch(() => undefined)) ?? url)
  }

  private ask(operation: Operation, variables: JsonMap): Promise<unknown> {
    return runGraphQlRequest(this.api, operation, { variables, parse: (value) => value })
  }

  /** A server that knows no battles is asked without them. */
  private async askLesson({ current, older }: typeof lessonQuery, variables: JsonMap): Promise<unknown> {
    try {
      return await this.ask(current, variables)
    } catch (error) {
      if (error instanceof ApiRequestError && olderServer.test(error.message)) return this.ask(older, variables)
      throw error
    }
  }

  /** As the server has it. Where it stays silent, what the device has comes first, and the answer when it is there. */
  private async inTime<T>(read: (find: Finder) => Promise<T>, onLate?: (answer: T) => void): Promise<T> {
    let isThere = false
    const answer = read(this.load).finally(() => {
      isThere = true
    })
    const kept = pause(patience).then(() => (isThere ? answer : read(this.recall)))
    const first = await Promise.race([answer, kept.catch(() => answer)])
    if (!isThere) answer.then(onLate, () => {})
    return first
  }

  /** From the server, or without a network as it was last seen; always in the language that was asked for. */
  private readonly load: Finder = async (kind, slug, locale, fetch) => {
    const language = contentWireOf(locale)
    const { playerId } = this.session
    let payload: unknown
    let isFresh = true
    try {
      payload = await fetch()
    } catch (error) {
      const kept = isOffline(error) ? await this.stored.read(kind, slug, language) : undefined
      if (!kept) throw error
      payload = (await this.isOwn(kind, slug, language)) ? kept : fromTheBeginning(kept)
      isFresh = false
    }
    if (!isJsonMap(payload)) throw new FormatError(`The server has no ${kind} ${slug}`)
    if (payload.resolvedContentLocale !== language) throw new FormatError('LOCALE_CONTENT_MISMATCH')
    if (isFresh) void this.keep(kind, payload, playerId).catch(() => {})
    return payload
  }

  /** Who has nothing of their own here waits: the server may still tell how far they have come. */
  private readonly recall: Finder = async (kind, slug, locale) => {
    const language = contentWireOf(locale)
    const kept = (await this.isOwn(kind, slug, language)) && (await this.stored.read(kind, slug, language))
    if (!kept) throw new FormatError(`This device has no ${kind} ${slug}`)
    return kept
  }

  private async keep(kind: OfflineKind, payload: JsonMap, playerId = '') {
    const isStored = await this.stored.store(kind, payload)
    if (!isStored || !personalKinds.includes(kind)) return
    await this.preferences.write(playerKey(kind, String(payload.slug), String(payload.resolvedContentLocale)), playerId)
  }

  /** What an earlier app has kept names nobody: most devices have one player. */
  private async isOwn(kind: OfflineKind, slug: string, language: string): Promise<boolean> {
    if (!personalKinds.includes(kind)) return true
    const owner = await this.preferences.readText(playerKey(kind, slug, language))
    return owner === undefined || owner === (this.session.playerId ?? '')
  }
}

export const learnRepositoryProvider = provider(
  (get) =>
    new LearnRepository(
      get(apiClientProvider),
      get(learnOfflineStoreProvider),
      get(lessonCompletionsProvider),
      get(mapCompletionsProvider),
      get(preferencesProvider),
      get(sessionControllerProvider),
    ),
)

const isCaptureGame = ({ structure }: CourseLesson): boolean => structure?.activity?.kind === 'CAPTURE_GO'

/** Where a lesson is played. */
export function lessonRouteFor(lesson: CourseLesson): string {
  const role = lesson.structure?.role
  const kind = isCaptureGame(lesson)
    ? 'activity'
    : role === 'exam'
      ? 'exam'
      : role === 'practice'
        ? 'lesson-practice'
        : 'play'
  return lessonRoute(kind, lesson.slug)
}

export const lessonRoute = (kind: 'activity' | 'exam' | 'lesson-practice' | 'play', slug: string): string =>
  `/learn/${kind}/${encodeURIComponent(slug)}`
