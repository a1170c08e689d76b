import { makeAutoObservable, runInAction } from 'mobx'
import type { BoardPoint } from '#core/go/stone.ts'
import { microsecondsNow } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { Outbox } from '#core/outbox.ts'
import type { Problem } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import type { ProblemHost } from '#features/problems/player/problem-player.ts'
import { attemptDuration, type WrongProblem, wrongProblemInput } from '#features/problems/player/wrong-problem.ts'
import {
  type DailyGuestProgress,
  type DailyProblemRepository,
  type DailyProblemSet,
  type DailySolve,
  dailyFailureMessage,
  dailyFailureOf,
  nextSlotAfter,
} from './daily-problems.ts'

export interface DailySlotServices {
  readonly repository: DailyProblemRepository
  readonly guests: DailyGuestProgress
  readonly solves: Pick<Outbox<DailySolve, void>, 'add'>
  readonly mistakes: Pick<Outbox<WrongProblem, void>, 'add'>
  readonly session: Pick<SessionController, 'viewer'>
  readonly currentEdition: () => Promise<DailyProblemSet>
  /** What was solved has changed it, or the server has another one. */
  readonly outdateEdition: () => Promise<unknown>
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
  private answer: Pick<DailySolve, 'answerPath' | 'usedHelp'> = { answerPath: [], usedHelp: false }

  constructor(
    readonly slotNo: number,
    private readonly services: DailySlotServices,
  ) {
    makeAutoObservable(this, { slotNo: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    if (!this.problem) void this.load()
    return () => {}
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
      })
    })
  }

  get completionFailure(): Sayable | undefined {
    const { error } = this.completing
    return error ? dailyFailureMessage(error, 'yourCompletionHasNotSyncedYet') : undefined
  }

  solved(answerPath: readonly BoardPoint[], { usedHelp }: { usedHelp: boolean }) {
    if (this.isSolved) return
    this.isSolved = true
    this.answer = { answerPath, usedHelp }
    void this.complete()
  }

  /** Again after a refusal: the day may have changed meanwhile. */
  complete() {
    const { edition, problem, services, slotNo, answer } = this
    if (dailyFailureOf(this.completing.error) === 'changedEdition') return this.load()
    return this.completing.run(async () => {
      const { editionId } = edition!
      if (services.session.viewer) {
        const durationMs = attemptDuration(Date.now() - this.startedAt)
        const solve = { editionId, slotNo, problemRevision: problem!.revision, durationMs, ...answer }
        const settled = await services.solves.add(solve, `daily_${microsecondsNow()}_${slotNo}`)
        if (settled?.refusal) throw settled.refusal
      } else {
        await services.guests.markSolved(editionId, slotNo)
        await services.outdateEdition()
      }
    })
  }

  failed(answerPath: readonly BoardPoint[]) {
    const { edition, problem, services, slotNo } = this
    if (!services.session.viewer || !edition || !problem) return
    const place = { source: 'DAILY', referenceId: edition.editionId, slotNo } as const
    void services.mistakes.add(wrongProblemInput(problem, place, answerPath, Date.now() - this.startedAt))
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
