import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import { AskedQuestion } from './asked-question.ts'
import type { QuizQuestionSummary, QuizService } from './quiz-service.ts'

export const noFilter = 'ALL'

const filterNames = ['category', 'difficulty', 'type'] as const
export type QuizFilterName = (typeof filterNames)[number]

/** Chooses questions, and asks them one after another. */
export class Quiz {
  questions: readonly QuizQuestionSummary[] = []
  filters: Readonly<Record<QuizFilterName, string>> = { category: noFilter, difficulty: noFilter, type: noFilter }
  listLoading = true
  questionLoading = false
  hasFailed = false
  /** What is being asked, sorted by name; empty while nothing is. */
  run: readonly QuizQuestionSummary[] = []
  index = -1
  asked: AskedQuestion | undefined
  private readonly lists = new CurrentRun()
  private readonly loads = new CurrentRun()

  constructor(
    private readonly service: QuizService,
    private readonly timeIsUp: string,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.loadQuestions()
    return () => {
      this.lists.cancel()
      this.end()
    }
  }

  async loadQuestions(): Promise<void> {
    const isCurrent = this.lists.begin()
    this.listLoading = this.questions.length === 0
    this.hasFailed = false
    const wanted = filterNames.filter((name) => this.filters[name] !== noFilter)
    const filter = Object.fromEntries(wanted.map((name) => [name, this.filters[name]]))
    const questions = await this.service.questions(filter).catch(() => undefined)
    if (!isCurrent()) return
    runInAction(() => {
      this.questions = questions ?? []
      this.hasFailed = !questions
      this.listLoading = false
    })
  }

  /** The values that the questions have; the chosen one stays, even when none has it any more. */
  choicesFor(name: 'category' | 'difficulty'): readonly string[] {
    const values = [...new Set(this.questions.map((question) => question[name]).filter(Boolean))].sort()
    const chosen = this.filters[name]
    const isGone = chosen !== noFilter && !values.includes(chosen)
    return [noFilter, ...(isGone ? [chosen] : []), ...values]
  }

  choose(name: QuizFilterName, value: string): void {
    this.filters = { ...this.filters, [name]: value }
    this.end()
    void this.loadQuestions()
  }

  begin(): Promise<boolean> {
    this.run = this.questions.toSorted((a, b) => (a.slug < b.slug ? -1 : 1))
    return this.ask(0)
  }

  end(): void {
    this.loads.cancel()
    this.leaveQuestion()
    this.run = []
    this.index = -1
    this.questionLoading = false
  }

  private leaveQuestion() {
    this.asked?.leave()
    this.asked = undefined
  }

  /** Answers whether the question came; until then the one before stands, and without it nothing is asked. */
  async ask(index: number): Promise<boolean> {
    const next = this.run[index]
    if (!next) return true
    const isCurrent = this.loads.begin()
    this.questionLoading = true
    const question = await this.service.question(next.slug).catch(() => undefined)
    if (!isCurrent()) return true
    runInAction(() => {
      this.questionLoading = false
      if (!question) {
        if (!this.asked) this.end()
        return
      }
      this.leaveQuestion()
      this.index = index
      this.asked = new AskedQuestion(question, this.service, this.timeIsUp)
    })
    return question !== undefined
  }
}
