import { makeAutoObservable, runInAction } from 'mobx'
import type { BoardPoint } from '#core/go/stone.ts'
import { microsecondsNow } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { Problem } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import type { ProblemHost } from '#features/problems/player/problem-player.ts'
import { keepMistake, wrongProblemInput } from '#features/problems/player/wrong-problem.ts'
import type { ProblemService } from '#features/problems/service.ts'
import {
  type DailyGuestProgress,
  type DailyProblemRepository,
  type DailyProblemSet,
  dailyFailureMessage,
  dailyFailureOf,
  nextSlotAfter,
} from './daily-problems.ts'

export interface DailySlotServices {
  readonly repository: DailyProblemRepository
  readonly guests: DailyGuestProgress
  readonly problems: Pick<ProblemService, 'submitWrongProblem'>
  readonly session: Pick<SessionController, 'viewer'>
  readonly currentEdition: () => Promise<DailyProblemSet>
  /** What was solved has changed it, or the server has another one. */
  readonly outdateEdition: () => Promise<unknown>
  /** A mistake could not be kept; `retry` tries again. */
  readonly tellFailure: (retry: () => void) => void
}

/** One of the eight problems of a day. */
export class DailySlot implements ProblemHost {
  problem: Problem | undefined
  isSolved = false
  /** It was solved before the page was opened. */
  wasSolved = false
  readonly loading = new Task()
  readonly completing = new Task()

  private edition: DailyProblemSet | undefined
  private startedAt = 0
  private key = ''
  private answerPath: readonly BoardPoint[] = []
  private isHere = false

  constructor(
    readonly slotNo: number,
    private readonly services: DailySlotServices,
  ) {
    makeAutoObservable(this, { slotNo: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    this.isHere = true
    if (!this.problem) void this.load()
    return () => {
      this.isHere = false
    }
  }

  load() {
    const isOutdated = [this.loading, this.completing].some(({ error }) => dailyFailureOf(error) === 'changedEdition')
    return this.loading.run(async () => {
      const { repository, currentEdition, outdateEdition } = this.services
      if (isOutdated) await outdateEdition()
      const edition = await currentEdition()
      const problem = await repository.fetchDailyProblemSlot(edition.editionId, this.slotNo)
      runInAction(() => {
        this.edition = edition
        this.problem = problem
        this.completing.error = undefined
        this.wasSolved = Boolean(edition.progress.solvedMask & (1 << this.slotNo))
        this.isSolved = this.wasSolved
        this.startedAt = Date.now()
        this.key = `daily_${microsecondsNow()}_${this.slotNo}`
      })
    })
  }

  get completionFailure(): Sayable | undefined {
    const { error } = this.completing
    return error ? dailyFailureMessage(error, 'yourCompletionHasNotSyncedYet') : undefined
  }

  solved(answerPath: readonly BoardPoint[]) {
    if (this.isSolved) return
    this.isSolved = true
    this.answerPath = answerPath
    void this.complete()
  }

  /** Sent again it has the same key, and counts once. */
  complete() {
    const { edition, problem, services, slotNo, answerPath } = this
    if (dailyFailureOf(this.completing.error) === 'changedEdition') return this.load()
    return this.completing.run(async () => {
      const { editionId } = edition!
      const milliseconds = Date.now() - this.startedAt
      if (services.session.viewer) {
        const solve = { editionId, slotNo, problem: problem!, idempotencyKey: this.key, milliseconds, answerPath }
        await services.repository.completeDailyProblemSlot(solve)
      } else {
        await services.guests.markSolved(editionId, slotNo)
      }
      await services.outdateEdition()
    })
  }

  failed(answerPath: readonly BoardPoint[]) {
    const { problems, session, tellFailure } = this.services
    const { viewer } = session
    if (!viewer || !this.edition || !this.problem) return
    const isStillHere = () => this.isHere && session.viewer?.id === viewer.id
    const place = { source: 'DAILY', referenceId: this.edition.editionId, slotNo: this.slotNo } as const
    const input = wrongProblemInput(this.problem, place, answerPath, Date.now() - this.startedAt)
    void keepMistake(problems, input, isStillHere, tellFailure)
  }

  /** Whether another problem of the day is still to be solved. */
  get hasNext(): boolean {
    return this.edition !== undefined && nextSlotAfter(this.edition, this.slotNo) !== undefined
  }

  /** The address of what to solve next, also while there is no network. */
  async nextAddress(): Promise<string> {
    const edition = await this.services.currentEdition().catch(() => this.edition!)
    const next = nextSlotAfter(edition, this.slotNo)
    return next === undefined ? '/problems/daily' : `/problems/daily/${next}`
  }
}
