import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { QuizResult } from './quiz-question-view.tsx'
import type { QuizAnswer, QuizDraft, QuizService, TimedQuestion } from './quiz-service.ts'

const tick = 250

/** One question with its clock, from the first look to the verdict. */
export class AskedQuestion {
  selectedOptionIds: readonly string[] = []
  result: QuizResult | undefined
  loadingDraft = true
  submitting = false
  elapsedMs = 0
  private readonly openedAt = performance.now()
  /** From an earlier look at the same question. */
  private spentMs = 0
  /** What was submitted last: it may have arrived, though no verdict came. */
  private sent: QuizAnswer | undefined
  private readonly isHere: () => boolean
  private readonly run = new CurrentRun()
  private readonly timer: ReturnType<typeof setInterval>

  constructor(
    readonly question: TimedQuestion,
    private readonly service: Pick<QuizService, 'draft' | 'saveDraft' | 'submit'>,
    private readonly timeIsUp: string,
  ) {
    makeAutoObservable(this, { question: false }, { autoBind: true, deep: false })
    this.isHere = this.run.begin()
    this.timer = setInterval(this.readClock, tick)
    void this.restoreDraft()
  }

  /** The question is no longer on the page: what still comes for it is dropped. */
  leave(): void {
    this.run.cancel()
    clearInterval(this.timer)
  }

  private get limitMs(): number {
    return Math.max(0, this.question.timeLimitSeconds) * 1000
  }

  get remainingMs(): number | undefined {
    return this.limitMs > 0 ? Math.max(0, this.limitMs - this.elapsedMs) : undefined
  }

  get isOver(): boolean {
    return this.result !== undefined || this.remainingMs === 0
  }

  get canSubmit(): boolean {
    const { length } = this.selectedOptionIds
    const isAnswered = this.question.type === 'multiple' ? length > 0 : length === 1
    return isAnswered && !this.isOver && !this.submitting && !this.loadingDraft
  }

  private readClock() {
    const elapsed = this.spentMs + performance.now() - this.openedAt
    if (this.result) return
    // Views are drawn anew each second only.
    const seconds = Math.floor(elapsed / 1000)
    if (seconds !== Math.floor(this.elapsedMs / 1000)) this.elapsedMs = Math.round(elapsed)
    if (this.limitMs === 0 || elapsed < this.limitMs) return
    this.elapsedMs = Math.round(elapsed)
    // What was sent in time still gets its verdict.
    if (this.submitting) return
    this.result = { correct: false, correctOptionIds: [], durationMs: this.elapsedMs, analysis: this.timeIsUp }
    // Whoever tries again has all the time.
    this.keep({ selectedOptionIds: [], durationMs: 0 })
  }

  private async restoreDraft() {
    const draft = await this.service.draft(this.question.slug).catch(() => undefined)
    if (!this.isHere()) return
    runInAction(() => {
      this.loadingDraft = false
      if (!draft || this.result) return
      this.selectedOptionIds = draft.selectedOptionIds
      this.spentMs = draft.durationMs
      this.readClock()
    })
  }

  select(optionId: string): void {
    if (this.isOver || this.submitting) return
    const { selectedOptionIds: chosen, question } = this
    if (question.type !== 'multiple') this.selectedOptionIds = [optionId]
    else
      this.selectedOptionIds = chosen.includes(optionId)
        ? chosen.filter((id) => id !== optionId)
        : [...chosen, optionId]
    if (!this.loadingDraft) this.keep(this.answer)
  }

  private keep(draft: QuizDraft) {
    void this.service.saveDraft({ slug: this.question.slug, ...draft }).catch(() => {})
  }

  private get answer() {
    const durationMs = Math.round(this.spentMs + performance.now() - this.openedAt)
    return { slug: this.question.slug, selectedOptionIds: this.selectedOptionIds, durationMs }
  }

  /** Throws why the answer did not arrive; it stays chosen. */
  async submit(): Promise<void> {
    if (!this.canSubmit) return
    this.submitting = true
    const { answer } = this
    // The same choice once more is the same answer, and took as long.
    if (String(this.sent?.selectedOptionIds) !== String(answer.selectedOptionIds)) this.sent = answer
    try {
      const result = await this.service.submit(this.sent!)
      if (!this.isHere()) return
      runInAction(() => {
        this.result = result
      })
    } catch (error) {
      if (this.isHere()) throw error
    } finally {
      runInAction(() => {
        this.submitting = false
      })
    }
  }
}
