import { makeAutoObservable, runInAction } from 'mobx'
import { microsecondsNow } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import type { LadderCompletions } from '../completions.ts'
import type { LadderService, TakeDownPreview, TakeDownRequest } from '../ladder-service.ts'
import type { GroupClimb } from './group-climb.ts'

interface Services {
  readonly ladder: Pick<LadderService, 'previewTakeDown' | 'takeDown'>
  readonly completions: Pick<LadderCompletions, 'waiting' | 'isSending'>
  readonly session: Pick<SessionController, 'viewer' | 'refreshViewer'>
  readonly tell: (what: Sayable, retry?: () => void) => void
}

type Climb = Pick<GroupClimb, 'place' | 'load' | 'hold'>

/** What a refusal leads to besides giving the request up; after any other failure it can be sent again. */
const refusals: Readonly<Record<string, 'reload' | 'refreshViewer' | undefined>> = {
  PROBLEM_ALREADY_OFFLINE: 'reload',
  LADDER_PROBLEM_MISMATCH: 'reload',
  INTERNAL_CAPABILITY_REQUIRED: 'refreshViewer',
  IDEMPOTENCY_CONFLICT: undefined,
  VALIDATION_FAILED: undefined,
  LADDER_GROUP_WOULD_BECOME_EMPTY: undefined,
}

/** Staff take a problem that is broken off the ladder, for everybody. */
export class TakeDown {
  isOpen = false
  preview: TakeDownPreview | undefined
  /** Sent without an answer: another try repeats it. */
  pending: TakeDownRequest | undefined
  readonly previewing = new Task()
  readonly sending = new Task()

  constructor(
    private readonly climb: Climb,
    private readonly services: Services,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return () => {
      this.previewing.leave()
      this.sending.leave()
    }
  }

  get isAllowed(): boolean {
    return this.services.session.viewer?.internalCapabilities.has('LADDER_PROBLEM_OFFLINE') ?? false
  }

  /** What was solved has to be saved first. */
  get isProgressPending(): boolean {
    const { waiting, isSending } = this.services.completions
    return waiting.length > 0 || isSending
  }

  open() {
    if (this.isOpen || this.pending || this.sending.isRunning || !this.climb.place) return
    this.isOpen = true
    this.preview = undefined
    this.climb.hold(true)
    void this.loadPreview()
  }

  loadPreview() {
    return this.previewing.run(async () => {
      const preview = await this.services.ladder.previewTakeDown(this.climb.place!)
      runInAction(() => {
        this.preview = preview
      })
    })
  }

  close() {
    this.isOpen = false
    this.climb.hold(false)
  }

  async confirm(reason: string) {
    const { place } = this.climb
    this.close()
    if (!place) return
    if (this.isProgressPending) {
      this.services.tell('waitForThisProblemsProgressTo')
      return
    }
    this.pending = { ...place, reason, idempotencyKey: `offline_${microsecondsNow()}_${place.slotNo}` }
    await this.send()
  }

  async send() {
    const { pending, climb, services } = this
    if (!pending || this.sending.isRunning) return
    climb.hold(true)
    await this.sending.run(async () => {
      const { slots, players } = await services.ladder.takeDown(pending)
      this.settle()
      await climb.load()
      services.tell((texts) => texts.problemTakenOfflineXSlotS(slots, players))
    })
    const { error } = this.sending
    if (error !== undefined) await this.explain(apiErrorCode(error) ?? '')
    climb.hold(false)
  }

  private async explain(code: string) {
    const { climb, services } = this
    if (Object.hasOwn(refusals, code)) {
      this.settle()
      if (refusals[code] === 'reload') await climb.load()
      if (refusals[code] === 'refreshViewer') await services.session.refreshViewer()
    }
    services.tell('couldNotTakeTheProblemOffline', this.pending && (() => void this.send()))
  }

  private settle() {
    this.pending = undefined
  }
}

/** What is sent as the reason: the kind of issue, what was written about it, or both. */
export function takeDownReason(issue: string | undefined, details: string): string {
  return [issue, details.trim()].filter(Boolean).join(': ')
}
