import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { ProblemSummary } from '#core/problems/lists.ts'
import { type Problem, problemKey } from '#core/problems/problem.ts'
import { ranksBetween } from '#core/rating/ranks.ts'
import type { ProblemSetSettings } from '../payloads.ts'
import type { ProblemHost } from '../player/problem-player.ts'
import type { ProblemService } from '../service.ts'

export const setRanks = ranksBetween('15k', '3d')

/** The solved board stays for so long. */
const answeredShown = 700

function shuffled<T>(items: readonly T[]): T[] {
  const rest = [...items]
  for (let last = rest.length - 1; last > 0; last--) {
    const other = Math.floor(Math.random() * (last + 1))
    ;[rest[last], rest[other]] = [rest[other]!, rest[last]!]
  }
  return rest
}

/** A fixed number of problems, one after another, against the clock if one likes. Each counts as it is first answered. */
export class ProblemSet implements ProblemHost {
  state: 'loading' | 'running' | 'finished' | 'empty' | 'failed' = 'loading'
  problem: Problem | undefined
  index = 0
  correct = 0
  wrong = 0
  remaining = 0
  /** In seconds, once it is over. */
  duration = 0

  private list: readonly ProblemSummary[] = []
  private isAnswered = false
  private startedAt = 0
  private upcoming: Promise<Problem | undefined> | undefined
  private ticker: ReturnType<typeof setInterval> | undefined
  private readonly advance = new Alarm()
  private readonly runs = new CurrentRun()

  constructor(
    readonly settings: ProblemSetSettings,
    private readonly problems: Pick<ProblemService, 'fetchProblemList' | 'fetchNextPracticeProblem'>,
  ) {
    makeAutoObservable(this, { settings: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    void this.begin()
    return this.stop
  }

  private stop() {
    clearInterval(this.ticker)
    this.ticker = undefined
    this.advance.clear()
    this.runs.cancel()
  }

  get count(): number {
    return this.list.length
  }

  async begin() {
    this.stop()
    const isCurrent = this.runs.begin()
    const { rank, problemCount, timeLimit } = this.settings
    this.state = 'loading'
    this.problem = undefined
    this.index = 0
    this.correct = 0
    this.wrong = 0
    this.remaining = timeLimit ?? 0
    const filter = { difficulty: rank, reviewedOnly: true, excludeSequence: true, size: 100 }
    const found = await this.problems.fetchProblemList(filter).catch(() => undefined)
    if (!isCurrent()) return
    runInAction(() => {
      this.list = shuffled(found ?? []).slice(0, problemCount)
      this.startedAt = Date.now()
      if (!found) this.state = 'failed'
      else if (found.length === 0) this.state = 'empty'
      else void this.open(this.fetch(0), isCurrent)
    })
  }

  private fetch(index: number): Promise<Problem | undefined> {
    return this.problems.fetchNextPracticeProblem({ problem: problemKey(this.list[index]!) })
  }

  private async open(coming: Promise<Problem | undefined>, isCurrent: () => boolean) {
    const problem = await coming.catch(() => undefined)
    if (!isCurrent()) return
    runInAction(() => {
      this.problem = problem
      this.isAnswered = false
      this.state = problem ? 'running' : 'failed'
      if (!problem) this.stop()
      else if (this.settings.timeLimit && !this.ticker) this.ticker = setInterval(this.tick, 1000)
      if (this.index + 1 < this.count) this.upcoming = this.fetch(this.index + 1).catch(() => undefined)
    })
  }

  private tick() {
    if (this.remaining > 1) this.remaining -= 1
    else this.finish()
  }

  solved() {
    this.answer(true)
  }

  mistake() {
    this.answer(false)
  }

  private answer(isCorrect: boolean) {
    if (this.isAnswered || this.state !== 'running') return
    this.isAnswered = true
    if (isCorrect) this.correct += 1
    else this.wrong += 1
    this.advance.set(answeredShown, this.goOn)
  }

  private goOn() {
    if (this.index + 1 >= this.count) {
      this.finish()
      return
    }
    this.index += 1
    const coming = (this.upcoming ?? Promise.resolve(undefined)).then((problem) => problem ?? this.fetch(this.index))
    void this.open(coming, this.runs.begin())
  }

  private finish() {
    this.stop()
    this.duration = Math.trunc((Date.now() - this.startedAt) / 1000)
    this.state = 'finished'
  }
}
