import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { explain, SayableError } from '#core/net/explain.ts'
import type { Outbox } from '#core/outbox.ts'
import type { AnswerPath } from '#core/problems/judge.ts'
import type { Problem } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import type { ProblemHost } from '#features/problems/player/problem-player.ts'
import { answerPathInput } from '#features/problems/player/wrong-problem.ts'
import type { ChallengeModeService, ChallengeStage, StageAttempt } from '../challenge-modes.ts'

/** How long the solved board may be looked at. */
const solvedShown = 900

/** Nobody is led away before they have seen what was wrong. */
const mistakeShown = 1200

export const livesOf = ({ maxLives }: ChallengeStage) => (maxLives < 1 ? 5 : maxLives)

/** What the server has not heard of yet counts already. */
export const withResults =
  (waiting: readonly StageAttempt[]) =>
  (stage: ChallengeStage): ChallengeStage => {
    const own = waiting.filter(({ stageId }) => stageId === stage.id)
    const bestStars = Math.max(stage.bestStars, ...own.map(({ stars }) => stars))
    return { ...stage, bestStars, passed: stage.passed || own.some(({ passed }) => passed) }
  }

/** Three stars without a mistake, two with one, else one. */
const starsFor = (mistakes: number) => Math.max(3 - mistakes, 1)

/** Plays a series of problems with lives. */
export class StagePlay implements ProblemHost {
  stage: ChallengeStage | undefined
  phase: 'select' | 'playing' | 'cleared' | 'failed' = 'select'
  problems: readonly Problem[] = []
  index = 0
  lives = 0
  solvedCount = 0
  mistakeCount = 0
  coins = 0
  /** Those with a mistake. */
  missed: readonly Problem[] = []
  /** Runs under the id of the stage. */
  readonly loading = new Task<string>()

  private startedAt = 0
  private answers: (readonly BoardPoint[])[] = []
  /** How many problems of the series are behind the player: each counts once. */
  private counted = 0
  /** The result is on its way; what ended the stage may still be looked at. */
  private isOver = false
  private readonly advance = new Alarm()

  constructor(
    private readonly modes: Pick<ChallengeModeService, 'fetchChallengeStageProblems'>,
    private readonly results: Pick<Outbox<StageAttempt, number>, 'add'>,
    private readonly session: Pick<SessionController, 'viewer'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start(): () => void {
    return this.leave
  }

  private leave() {
    this.advance.clear()
  }

  get problem(): Problem | undefined {
    return this.problems[this.index]
  }

  get stars(): number {
    return this.phase === 'cleared' ? starsFor(this.mistakeCount) : 0
  }

  get failure(): Sayable | undefined {
    const { error } = this.loading
    return error ? explain(error, {}, 'failedToLoadPleaseTryAgain') : undefined
  }

  /** Guests play the first three. */
  needsAccount({ id }: ChallengeStage): boolean {
    return !this.session.viewer && id > 3
  }

  play(stage: ChallengeStage) {
    this.advance.clear()
    return this.loading.run(async () => {
      const problems = await this.modes.fetchChallengeStageProblems(stage.id)
      if (problems.length === 0) throw new SayableError('thisStageHasNoProblems')
      runInAction(() => {
        this.stage = stage
        this.problems = problems
        this.index = 0
        this.counted = 0
        this.isOver = false
        this.lives = livesOf(stage)
        this.solvedCount = 0
        this.mistakeCount = 0
        this.answers = []
        this.missed = []
        this.coins = 0
        this.startedAt = Date.now()
        this.phase = 'playing'
      })
    }, `${stage.id}`)
  }

  solved(answerPath: AnswerPath) {
    if (this.phase !== 'playing' || this.isOver || this.counted > this.index) return
    this.counted = this.index + 1
    this.solvedCount += 1
    this.answers.push(answerPath.filter((point) => point !== undefined))
    this.lives = Math.min(livesOf(this.stage!), this.lives + 1)
    if (this.counted === this.problems.length) this.submit(true)
    this.advance.set(solvedShown, this.goOn)
  }

  private goOn() {
    if (this.index + 1 < this.problems.length) this.index += 1
    else this.finish(true)
  }

  mistake() {
    if (this.phase !== 'playing' || this.isOver) return
    this.mistakeCount += 1
    if (this.problem && !this.missed.includes(this.problem)) this.missed = [...this.missed, this.problem]
    this.lives -= 1
    if (this.lives > 0) return
    this.submit(false)
    this.advance.set(mistakeShown, () => this.finish(false))
  }

  private finish(passed: boolean) {
    this.advance.clear()
    this.phase = passed ? 'cleared' : 'failed'
  }

  /** At once: the player may leave before the result is shown. */
  private submit(passed: boolean) {
    this.isOver = true
    const { stage, session, solvedCount, problems, mistakeCount, lives, startedAt } = this
    if (!session.viewer || !stage) return
    const attempt = {
      stageId: stage.id,
      score: solvedCount,
      maxScore: problems.length,
      stars: passed ? starsFor(mistakeCount) : 0,
      livesRemaining: Math.max(lives, 0),
      durationMs: Date.now() - startedAt,
      passed,
      answerPaths: this.answers.map(answerPathInput),
    }
    void this.results.add(attempt).then((settled) =>
      runInAction(() => {
        if (this.startedAt === startedAt) this.coins = settled?.answer ?? 0
      }),
    )
  }

  backToStages() {
    this.advance.clear()
    this.phase = 'select'
    this.stage = undefined
    this.problems = []
  }
}
