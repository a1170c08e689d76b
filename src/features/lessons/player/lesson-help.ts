import { makeAutoObservable, runInAction } from 'mobx'
import { newIdempotencyKey } from '#core/ids.ts'
import { readMap } from '#core/json.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { ApiClient } from '#core/net/api-client.ts'
import { gql, type Operation } from '#core/net/document.ts'
import { isOffline } from '#core/net/explain.ts'
import { runGraphQlRequest } from '#core/net/request.ts'
import { parseUsageQuota, type UsageQuota, usageQuotaFields } from '#core/net/usage-quota.ts'
import type { LessonContent, LessonSegment } from '../content/lesson.ts'
import { lessonTexts } from '../texts.ts'

const lessonHintQuota = gql`query lessonHintQuota { lessonHintQuota { ${usageQuotaFields} } }`
const lessonExplanationQuota = gql`query lessonExplanationQuota { lessonExplanationQuota { ${usageQuotaFields} } }`
const takeHint = gql`
  mutation useLessonHint($input: UseLessonHintInput!) { useLessonHint(input: $input) { outcome quota { ${usageQuotaFields} } } }`
const takeExplanation = gql`
  mutation useLessonExplanation($input: UseLessonExplanationInput!) {
    useLessonExplanation(input: $input) { outcome quota { ${usageQuotaFields} } }
  }`

interface HelpKind {
  readonly quota: Operation
  readonly use: Operation
  readonly hasRequestId: boolean
  readonly failed: Sayable
}

const kinds = {
  hint: { quota: lessonHintQuota, use: takeHint, hasRequestId: true, failed: 'couldNotGetAHintCheck' },
  explanation: {
    quota: lessonExplanationQuota,
    use: takeExplanation,
    hasRequestId: false,
    failed: 'somethingWentWrongTryAgainLater',
  },
} as const satisfies Record<string, HelpKind>

/** Hints or explanations, of which there are so many a day. */
export class LessonHelp {
  quota: UsageQuota | undefined
  private isAsking = false
  private loading: Promise<void> | undefined

  constructor(
    private readonly kind: keyof typeof kinds,
    private readonly api: ApiClient,
    private readonly say: (what: Sayable) => void,
  ) {
    makeAutoObservable<this, 'loading'>(this, { loading: false }, { autoBind: true, deep: false })
  }

  /** How many are left today; undefined while nobody counts. */
  get left(): number | undefined {
    return this.quota?.mode === 'LIMITED' ? (this.quota.remaining ?? 0) : undefined
  }

  /** A count that does not come leaves the old one. */
  load(): Promise<void> {
    this.loading ??= this.read().finally(() => {
      this.loading = undefined
    })
    return this.loading
  }

  private async read() {
    const { quota } = kinds[this.kind]
    const read = await runGraphQlRequest(this.api, quota, { parse: parseUsageQuota }).catch(() => undefined)
    if (read) this.take(read)
  }

  private take(quota: UsageQuota) {
    runInAction(() => {
      this.quota = quota
    })
  }

  /** Answers whether there is help with a step. Without a network nobody counts, and nobody is left alone. */
  async ask(lesson: LessonContent, { id }: LessonSegment): Promise<boolean> {
    if (this.isAsking) return false
    const { use, hasRequestId, failed } = kinds[this.kind]
    const place = { lessonSlug: lesson.slug, lessonRevision: Math.max(1, lesson.revision), segmentKey: id }
    const variables = { input: { ...place, ...(hasRequestId && { requestId: newIdempotencyKey() }) } }
    this.isAsking = true
    try {
      // A new day may have begun since they were counted.
      if (this.left === 0) await this.load()
      if (this.quota?.mode === 'NONE' || this.left === 0) return this.refuse()
      const { isGranted, quota } = await runGraphQlRequest(this.api, use, { variables, parse: parseHelp })
      this.take(quota)
      return isGranted || this.refuse()
    } catch (error) {
      if (isOffline(error)) return true
      this.say(failed)
      return false
    } finally {
      runInAction(() => {
        this.isAsking = false
      })
    }
  }

  private refuse(): false {
    this.say(lessonTexts.helpUsedUp)
    return false
  }
}

function parseHelp(value: unknown) {
  const { outcome, quota } = readMap(value, 'help')
  return { isGranted: outcome === 'GRANTED', quota: parseUsageQuota(quota) }
}
