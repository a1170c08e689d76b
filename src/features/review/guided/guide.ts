import { makeAutoObservable, runInAction } from 'mobx'
import { inTime } from '#core/alarm.ts'
import type { Get } from '#core/container.ts'
import { isJsonMap, optional, readInt, readList, readMap, readOrNothing, readText } from '#core/json.ts'
import { contentLocaleOf } from '#core/l10n/locale.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Lifecycle, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { sessionControllerProvider } from '#features/account/session.ts'
import { bringReviewGuidance } from '#features/coach/catalogue/review-guidance.ts'
import { type CoachRemarkEngine, newCoachRemarkEngine } from '#features/coach/feature-speech/remark-engine.ts'
import { strengthIndexForRank } from '#features/coach/feature-speech/strength.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { GuidedGame } from './plan.ts'
import type { ReviewCoach } from './review-coach.ts'
import { GuidedReviewSession, type ReviewProgress } from './session.ts'

const completeOperation = gql`
  mutation completeCoachReviewSession($input: CompleteCoachReviewSessionInput!) {
    completeCoachReviewSession(input: $input) { sessionId firstCompletion }
  }`

const keys = { muted: 'review.coach.muted', progress: 'review.coach.progress' }
const patience = 10_000
/** The coach's own lines, which can be heard, are waited for so long. */
const linePatience = 1000

/** Who has judged a game, in the words of the server. */
const origins = { device: 'OFFLINE_REVIEW', review: 'CLOUD_REVIEW', quick: 'CLOUD_QUICK_V2' } as const
const deviceSpecKey = 'offline-review-v1'

/** The server takes notice of it, or does not: the player has finished either way. */
async function reportCompletion(
  api: ApiClient,
  { id, game, stops, reached, answered }: GuidedReviewSession,
  coach: Coach,
) {
  const input = {
    clientSessionId: id,
    gameRecordId: game.id,
    analysisId: game.analysisId ?? null,
    stopCount: stops.length,
    visitedStopCount: reached.length,
    challengePassedCount: answered.length,
    provenance: origins[game.by],
    specKey: game.specKey ?? deviceSpecKey,
    coachSlug: coach.coach,
    locale: contentLocaleOf(coach.locale) === 'zhCn' ? 'ZH_CN' : 'EN',
  }
  const sent = runGraphQlRequest(api, completeOperation, { variables: { input }, parse: isJsonMap })
  await inTime(patience, sent).catch(() => {})
}

type Coach = Pick<CoachSpeechController, 'coach' | 'locale'>

const readNumbers = (value: unknown) => readList(value).map((number) => readInt(number))

function readProgress(text: string | undefined, gameId: string): ReviewProgress | undefined {
  if (text === undefined) return undefined
  return readOrNothing(() => {
    const json = readMap(JSON.parse(text))
    if (json.game !== gameId) return undefined
    const side = optional(readText)(json.side) === 'white' ? 'white' : 'black'
    const [moves = [], reached = [], answered = [], shown = []] = [
      json.moves,
      json.reached,
      json.answered,
      json.shown,
    ].map(readNumbers)
    return { side, moves, index: readInt(json.index), reached, answered, shown }
  })
}

interface Services {
  readonly api: ApiClient
  readonly preferences: Preferences
  readonly lifecycle: Pick<Lifecycle, 'listen'>
  readonly speech: CoachSpeechController
  readonly remarks: CoachRemarkEngine
  /** Undefined for a guest. */
  readonly viewerId: () => string | undefined
  readonly bringLines: () => Promise<unknown>
}

/** Brings the coach to a game, and the player back to where they left it. */
export class ReviewGuide {
  session: GuidedReviewSession | undefined

  constructor(
    readonly game: GuidedGame,
    private readonly services: Services,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get speech(): CoachSpeechController {
    return this.services.speech
  }

  start() {
    let leave = () => {}
    let isOpen = true
    const stopListening = this.services.lifecycle.listen((state) => {
      if (state !== 'resumed') this.session?.pause()
    })
    void this.open().then((session) => {
      if (isOpen) leave = session.start()
    })
    return () => {
      isOpen = false
      stopListening()
      leave()
    }
  }

  async toggleSound() {
    const isMuted = !this.speech.textOnlyMode
    this.speech.setMuted(isMuted)
    await this.services.preferences.write(keys.muted, isMuted).catch(() => {})
  }

  private async open(): Promise<GuidedReviewSession> {
    const { preferences, speech, viewerId, bringLines } = this.services
    const [isMuted, stored] = await Promise.all([
      preferences.readFlag(keys.muted).catch(() => undefined),
      preferences.readText(keys.progress).catch(() => undefined),
      // Without them the app's own words stand in.
      bringLines(),
      speech.ready,
    ])
    const viewer = viewerId()
    return runInAction(() => {
      speech.setMuted(isMuted ?? false)
      this.session ??= new GuidedReviewSession(
        this.game,
        {
          ...this.services,
          keep: this.keep,
          complete: (session) => {
            if (viewer && viewer === viewerId()) void reportCompletion(this.services.api, session, speech)
          },
        },
        readProgress(stored, this.game.id),
      )
      return this.session
    })
  }

  private keep(progress: ReviewProgress | undefined) {
    const { preferences } = this.services
    const kept = progress
      ? preferences.write(keys.progress, JSON.stringify({ game: this.game.id, ...progress }))
      : preferences.remove(keys.progress)
    kept.catch(() => {})
  }
}

export const newReviewGuide = (get: Get, game: GuidedGame, coach: ReviewCoach) =>
  new ReviewGuide(game, {
    api: get(apiClientProvider),
    preferences: get(preferencesProvider),
    lifecycle: get(lifecycleProvider),
    speech: coach.speech,
    remarks: newCoachRemarkEngine(get, 'gameReview', { scope: 'review', id: game.id }, () =>
      strengthIndexForRank(get(sessionControllerProvider).viewer?.goRank),
    ),
    viewerId: () => get(sessionControllerProvider).viewer?.id,
    bringLines: () => Promise.all([bringReviewGuidance(get), inTime(linePatience, coach.prepare())]),
  })
