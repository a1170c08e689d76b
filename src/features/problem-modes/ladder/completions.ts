import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { provider } from '#core/container.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { isJsonMap } from '#core/json.ts'
import { type ApiClient, apiClientProvider } from '#core/net/api-client.ts'
import { gql } from '#core/net/document.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { type Preferences, preferencesProvider } from '#core/platform/preferences.ts'
import { type Reconnection, reconnectionProvider } from '#core/platform/reconnection.ts'
import { type SessionController, sessionControllerProvider } from '#features/account/session.ts'
import { type LadderCompletionResult, parseLadderCompletion } from './progress.ts'
import { type LadderNews, ladderNewsProvider } from './standing.ts'

const completeLadderProblem = gql`
  mutation completeLadderProblem($input: CompleteLadderProblemInput!) {
    completeLadderProblem(input: $input) {
      groupNo groupJustPassed highestPassed currentGroup
      progress { solvedMask passed answerUsed version }
    }
  }`

/** A solved problem of which the server has not heard yet. */
export interface LadderCompletion {
  readonly playerId: string
  readonly releaseId: string
  readonly groupNo: number
  readonly sessionId: string
  readonly slotNo: number
  readonly problemRevision: number
  /** However often it is sent, it counts once. */
  readonly idempotencyKey: string
  readonly durationMs: number
  readonly answerPath: readonly BoardPoint[]
}

/** What has become of a completion: without a result the server does not take it, now or later. */
export type CompletionListener = (completion: LadderCompletion, result: LadderCompletionResult | undefined) => void

/** The server has another problem there by now, or has forgotten the session: sending again helps nobody. */
const finalRefusals = [
  'LADDER_PROBLEM_REVISION_MISMATCH',
  'LADDER_PROBLEM_NOT_SOLVED',
  'LADDER_SESSION_NOT_FOUND',
  'IDEMPOTENCY_CONFLICT',
]

const storeKey = 'ladder.completions.v1'

interface Services {
  readonly api: ApiClient
  readonly preferences: Preferences
  readonly reconnection: Reconnection
  readonly session: Pick<SessionController, 'viewer'>
  readonly news: LadderNews
}

/**
 * Brings solved problems to the server, one after another in the order in which they were solved. What has no way there
 * is kept on the device, also when the app closes, and goes out when there is one again.
 */
export class LadderCompletions {
  isSending = false
  /** The last try came to nothing; nothing more is sent until somebody asks for it or the network is back. */
  hasFailed = false
  private all: readonly LadderCompletion[] = []
  private readonly listeners = new Set<CompletionListener>()
  private restored: Promise<void> | undefined
  private sending: Promise<void> | undefined

  constructor(private readonly services: Services) {
    makeAutoObservable<this, 'listeners' | 'restored' | 'sending'>(
      this,
      { listeners: false, restored: false, sending: false },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    const { session, reconnection } = this.services
    const stops = [
      reaction(
        () => session.viewer?.id,
        (playerId) => playerId && this.retry(),
        { fireImmediately: true },
      ),
      reconnection.listen(() => void this.retry()),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  listen(listener: CompletionListener): () => void {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  /** Those of the player who is signed in; another one's wait for their owner. */
  get waiting(): readonly LadderCompletion[] {
    const playerId = this.services.session.viewer?.id
    return this.all.filter((completion) => completion.playerId === playerId)
  }

  async add(completion: LadderCompletion): Promise<void> {
    this.keep([...this.all, completion])
    await this.retry()
  }

  /** Sends what waits, and is done when nothing more can be sent. Whoever asks meanwhile waits for the same. */
  retry(): Promise<void> {
    this.sending ??= this.send()
    return this.sending
  }

  private async send() {
    this.isSending = true
    this.hasFailed = false
    let hasFailed = false
    try {
      await this.restore()
      for (let next = this.waiting[0]; next; next = this.waiting[0]) await this.deliver(next)
    } catch {
      hasFailed = true
    }
    this.sending = undefined
    runInAction(() => {
      this.hasFailed = hasFailed
      this.isSending = false
    })
  }

  private async deliver(completion: LadderCompletion) {
    const { api, news } = this.services
    const { playerId, releaseId, groupNo: _, answerPath, ...rest } = completion
    const input = { ...rest, answerPath: answerPath.map(({ column, row }) => ({ row, col: column, pass: false })) }
    let result: LadderCompletionResult | undefined
    try {
      result = await runGraphQlRequest(api, completeLadderProblem, {
        variables: { input },
        parse: parseLadderCompletion,
      })
      news.remember(playerId, releaseId, result)
    } catch (error) {
      if (!finalRefusals.includes(apiErrorCode(error) ?? '')) throw error
    }
    this.keep(this.all.filter((other) => other !== completion))
    for (const listener of this.listeners) listener(completion, result)
  }

  private restore(): Promise<void> {
    const stored = () => this.services.preferences.readTexts(storeKey).catch(() => undefined)
    this.restored ??= stored().then((texts = []) => {
      const kept = texts.flatMap(readCompletion)
      const known = new Set(this.all.map((completion) => completion.idempotencyKey))
      runInAction(() => {
        this.all = [...kept.filter(({ idempotencyKey }) => !known.has(idempotencyKey)), ...this.all]
      })
    })
    return this.restored
  }

  private keep(all: readonly LadderCompletion[]) {
    this.all = all
    void this.restore()
      .then(() =>
        this.services.preferences.write(
          storeKey,
          this.all.map((completion) => JSON.stringify(completion)),
        ),
      )
      .catch(() => {})
  }
}

/** What this class once wrote; anything else is left out. */
function readCompletion(text: string): LadderCompletion[] {
  try {
    const value: unknown = JSON.parse(text)
    return isJsonMap(value) && typeof value.playerId === 'string' && Array.isArray(value.answerPath)
      ? [value as unknown as LadderCompletion]
      : []
  } catch {
    return []
  }
}

export const ladderCompletionsProvider = provider(
  (get) =>
    new LadderCompletions({
      api: get(apiClientProvider),
      preferences: get(preferencesProvider),
      reconnection: get(reconnectionProvider),
      session: get(sessionControllerProvider),
      news: get(ladderNewsProvider),
    }),
)
