import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { Countdown } from '#core/countdown.ts'
import { CurrentRun } from '#core/current-run.ts'
import { newIdempotencyKey } from '#core/ids.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain } from '#core/net/explain.ts'
import { ApiRequestError } from '#core/net/failure.ts'
import type { Outbox, Settled } from '#core/outbox.ts'
import type { Haptics } from '#core/platform/haptics.ts'
import type { AnswerPath } from '#core/problems/judge.ts'
import type { Problem } from '#core/problems/problem.ts'
import { ranksBetween } from '#core/rating/ranks.ts'
import type { ProblemHost } from '#features/problems/player/problem-player.ts'
import type { ChallengeModeService, RunResult, RunScore } from '../challenge-modes.ts'

export type RunMode = 'blitz' | 'endless'

const difficulties = ranksBetween('15k', '5d')

/** Every three problems the next grade. */
export const difficultyForCount = (count: number): string =>
  difficulties[Math.min(Math.floor(count / 3), difficulties.length - 1)]!

const budget = 60_000
const solvedBonus = 3000
const mistakeCost = 5000
/** Nobody is led away before they have seen what was wrong. */
const mistakeShown = 1200

export interface RunServices {
  readonly modes: ChallengeModeService
  readonly haptics: Haptics
  readonly results: Pick<Outbox<RunScore, RunResult>, 'keep' | 'settled'>
}

/** As many problems as one can: against the clock, or until the first mistake. */
export class ProblemRun implements ProblemHost {
  state: 'opening' | 'ready' | 'running' | 'finished' = 'opening'
  problem: Problem | undefined
  /** Another number is another start, also of the same problem. */
  round = 0
  failure: Sayable | undefined
  score = 0
  /** Since the last mistake; this decides how hard the next problem of a blitz is. */
  streak = 0
  bestScore = 0
  isNewRecord = false
  highestDifficulty = difficulties[0]!
  /** Where the run ended, or what cost time. */
  missed: readonly Problem[] = []
  /** Runs in a blitz. */
  readonly clock = new Countdown(() => this.finish(), 100)

  private solvedRound = 0
  /** The result is on its way; what ended the run may still be looked at. */
  private isOver = false
  private startedAt = 0
  private sentAs: string | undefined
  private readonly advance = new Alarm()
  private readonly fetches = new CurrentRun()
  private isHere = false

  constructor(
    readonly mode: RunMode,
    private readonly services: RunServices,
  ) {
    makeAutoObservable(this, { mode: false, clock: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    this.isHere = true
    if (this.state === 'opening') void this.open()
    const stopListening = this.services.results.settled.listen(this.hear)
    return () => {
      this.isHere = false
      this.stopTimers()
      stopListening()
      // Whoever leaves a run has ended it.
      if (this.state === 'running' && !this.isOver && this.score > 0) this.finish()
    }
  }

  private stopTimers() {
    this.clock.stop()
    this.advance.clear()
    this.fetches.cancel()
  }

  private async open() {
    const { modes } = this.services
    const best = await (this.mode === 'blitz' ? modes.fetchBlitzBest() : modes.fetchEndlessBest()).catch(() => 0)
    runInAction(() => {
      if (!this.isHere || this.state !== 'opening') return
      this.bestScore = best
      this.state = 'ready'
      if (this.mode === 'endless') this.begin()
    })
  }

  begin() {
    this.stopTimers()
    this.state = 'running'
    this.isOver = false
    this.problem = undefined
    this.score = 0
    this.streak = 0
    this.isNewRecord = false
    this.highestDifficulty = difficulties[0]!
    this.missed = []
    this.startedAt = performance.now()
    if (this.mode === 'blitz') this.clock.start(budget)
    void this.fetch()
  }

  /** How hard the problem is that stands or comes. */
  get difficulty(): string {
    return difficultyForCount(this.mode === 'blitz' ? this.streak : this.score)
  }

  private get elapsed(): number {
    return Math.trunc(performance.now() - this.startedAt)
  }

  /** Asks at once, also again after a failure. */
  fetch() {
    return this.show(this.ask(), this.fetches.begin())
  }

  /** The next problem is on its way while the last one may still be looked at. */
  private fetchAfter(milliseconds: number) {
    const isCurrent = this.fetches.begin()
    const coming = this.ask()
    coming.catch(() => {})
    this.advance.set(milliseconds, () => void this.show(coming, isCurrent))
  }

  private ask(): Promise<Problem> {
    const { modes } = this.services
    return this.mode === 'blitz' ? modes.fetchBlitzProblem(this.difficulty) : modes.fetchEndlessProblem(this.difficulty)
  }

  private async show(coming: Promise<Problem>, isCurrent: () => boolean) {
    this.failure = undefined
    try {
      const problem = await coming
      if (!isCurrent()) return
      runInAction(() => {
        this.problem = problem
        this.round += 1
      })
      if (this.mode === 'blitz' && problem.id) this.services.modes.markBlitzProblemSeen(problem.id).catch(() => {})
    } catch (error) {
      if (!isCurrent()) return
      const isExhausted = this.mode === 'blitz' && error instanceof ApiRequestError && error.response?.status === 404
      runInAction(() => {
        if (isExhausted) this.finish()
        else this.failure = explain(error, {}, 'failedToLoadProblem')
      })
    }
  }

  solved(_: AnswerPath, { usedHelp }: { usedHelp: boolean }) {
    // A solved board can be reset, and solved again before the next one comes.
    if (this.state !== 'running' || this.isOver || this.solvedRound === this.round) return
    this.solvedRound = this.round
    this.services.haptics.play('light')
    if (!usedHelp) {
      this.score += 1
      this.streak += 1
      this.clock.add(solvedBonus)
    }
    if (difficulties.indexOf(this.difficulty) > difficulties.indexOf(this.highestDifficulty)) {
      this.highestDifficulty = this.difficulty
    }
    this.fetchAfter(this.mode === 'blitz' ? 600 : 400)
  }

  mistake() {
    if (this.state !== 'running' || this.isOver) return
    this.services.haptics.play('selection')
    if (this.problem && !this.missed.includes(this.problem)) this.missed = [...this.missed, this.problem]
    if (this.mode === 'endless') {
      this.finish(mistakeShown)
      return
    }
    this.streak = 0
    this.clock.add(-mistakeCost)
    if (this.clock.isRunning) this.fetchAfter(600)
  }

  private finish(pause = 0) {
    if (this.state !== 'running' || this.isOver) return
    this.stopTimers()
    this.isOver = true
    if (pause > 0) this.advance.set(pause, this.showResult)
    else this.showResult()
    // Who was signed out in the middle of it can't be named any more.
    this.send().catch(() => {})
  }

  private showResult() {
    this.state = 'finished'
  }

  private send() {
    const { score, highestDifficulty, elapsed: durationMs } = this
    this.sentAs = newIdempotencyKey()
    return this.services.results.keep({ score, highestDifficulty, durationMs }, this.sentAs)
  }

  /** Without a network the answer comes later. */
  private hear({ key, answer }: Settled<RunScore, RunResult>) {
    if (!answer) return
    this.bestScore = answer.bestScore
    if (this.isOver && key === this.sentAs) this.isNewRecord = answer.isNewRecord
  }
}

/** "01:05.4" */
export function formatRunClock(milliseconds: number): string {
  const seconds = Math.max(milliseconds, 0) / 1000
  const minutes = Math.floor(seconds / 60)
  return `${`${minutes}`.padStart(2, '0')}:${(seconds - 60 * minutes).toFixed(1).padStart(4, '0')}`
}
