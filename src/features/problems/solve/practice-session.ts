import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { joinSentences, type Sayable, sayIn } from '#core/l10n/say.ts'
import { explain } from '#core/net/explain.ts'
import type { Haptic, Haptics } from '#core/platform/haptics.ts'
import type { Problem } from '#core/problems/problem.ts'
import { Task } from '#core/task.ts'
import type { SessionController } from '#features/account/session.ts'
import type { UserSettingsService } from '#features/settings/user-settings.ts'
import type { BoardAppearance } from '#ui/board/appearance.ts'
import { MovePlacement } from '#ui/board/move-placement.ts'
import { type ProblemHost, ProblemPlayer, type ProblemPlayerServices } from '../player/problem-player.ts'
import { chooseProblemSource, type ProblemRequest, presentProblem } from '../problem-source.ts'
import { NoPracticeProblem, type ProblemService } from '../service.ts'
import { type AttemptResult, type Attempts, sendAttempt } from './attempt.ts'

export interface PracticeServices extends ProblemPlayerServices {
  readonly problems: ProblemService
  readonly attempts: Attempts
  readonly settings: UserSettingsService
  readonly session: Pick<SessionController, 'viewer'>
  readonly haptics: Haptics
  readonly board: { readonly appearance: Pick<BoardAppearance, 'board3d'> }
  /** Tells something in passing. */
  readonly tell: (what: Sayable) => void
}

const replyPause = 600
/** The solved position may be looked at for so long. */
const solvedShown = 1600

const streakPulse = (streak: number): Haptic | undefined =>
  streak >= 5 ? 'medium' : streak >= 3 ? 'light' : streak === 2 ? 'selection' : undefined

/** Problems one after another, with a streak that runs through them. */
export class PracticeSession implements ProblemHost {
  player: ProblemPlayer | undefined
  /** Problems solved in a row without help and without a mistake. */
  streak = 0
  autoNext = true
  /** They are about this problem: no other one comes meanwhile. */
  hasOptionsOpen = false
  quarterTurns = 0
  /** How each problem of the session first went; those that were left out are missing. */
  results: readonly (boolean | undefined)[] = []
  /** Those that went wrong. */
  missed: readonly Problem[] = []
  /** The last problem lies behind the player, who sees how the session went. */
  isEnded = false
  readonly loading = new Task()
  readonly advancing = new Task()
  /** Chosen points wait for a confirmation, if the player wants that. */
  readonly placement: MovePlacement

  private isClean = true
  /** The streak that a wrong move has ended; the player hears of it once that move is answered. */
  private endedStreak = 0
  private hasLostStreak = false
  private isFinished = false
  private isRecorded = false
  private startedAt = 0
  /** Why there is no next problem. */
  notice: Sayable | undefined
  private upcoming: Promise<Problem | undefined> | undefined
  private isHere = false
  private hasChosen = false
  private leavePlayer: (() => void) | undefined
  private readonly alarm = new Alarm()
  private readonly seed = Math.floor(Math.random() * 2 ** 30)

  constructor(
    private readonly request: ProblemRequest,
    /** The problem came with the address. */
    private handed: Problem | undefined,
    private readonly services: PracticeServices,
  ) {
    this.placement = new MovePlacement((column, row) => this.player?.tap(column, row), services.haptics)
    // Points of a tilted board are easily missed: there only the button plays.
    this.placement.playsSecondTap = !services.board.appearance.board3d
    makeAutoObservable(this, { placement: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    this.isHere = true
    if (this.player) this.leavePlayer = this.player.start()
    else void this.load()
    void this.loadSettings()
    return () => {
      this.isHere = false
      this.alarm.clear()
      this.leavePlayer?.()
    }
  }

  get hasNoProblem(): boolean {
    return this.loading.error instanceof NoPracticeProblem
  }

  get failure(): Sayable | undefined {
    const { error } = this.loading
    if (!error) return undefined
    return this.hasNoProblem ? 'noProblemsAreAvailableForThis' : explain(error, {}, 'failedToLoadProblem')
  }

  load() {
    return this.loading.run(async () => {
      const { problems, session } = this.services
      const problem = this.handed ?? (await chooseProblemSource(problems, this.request, Boolean(session.viewer)))
      this.handed = undefined
      this.open(problem)
    })
  }

  /** Another session like this one. */
  async again() {
    if (!(await this.load())) return
    runInAction(() => {
      this.results = []
      this.missed = []
      this.isEnded = false
    })
  }

  private open(found: Problem, message?: Sayable) {
    const { collection, startPractice, reviewSession, excludeSequence } = this.request
    const isVaried = Boolean(collection || startPractice || reviewSession || excludeSequence)
    const problem = presentProblem(found, isVaried, this.seed)
    this.alarm.clear()
    this.leavePlayer?.()
    this.placement.cancelPending()
    this.player = new ProblemPlayer(problem, this, this.services, { afterMistake: 'explore', replyPause })
    this.player.say(message)
    this.notice = undefined
    this.isClean = true
    this.endedStreak = 0
    this.hasLostStreak = false
    this.isFinished = false
    this.isRecorded = false
    this.startedAt = Date.now()
    this.upcoming = undefined
    if (!this.isHere) return
    this.leavePlayer = this.player.start()
    // The next problem is there before it is asked for.
    if (this.hasNext) this.upcoming = this.fetchNext().catch(() => undefined)
  }

  get hasNext(): boolean {
    const place = this.player?.problem.sessionPosition
    return !place || place.positionNo + 1 < place.problemCount
  }

  /** The last problem of a session has been answered. */
  get isOver(): boolean {
    return !this.hasNext && this.isFinished
  }

  /** How many problems the session has. */
  get count(): number {
    return this.player?.problem.sessionPosition?.problemCount ?? 1
  }

  end() {
    this.alarm.clear()
    this.isEnded = true
  }

  private note(isRight: boolean) {
    const place = this.player?.problem.sessionPosition?.positionNo
    if (place === undefined || this.results[place] !== undefined) return
    this.results = Array.from({ length: this.count }, (_, index) => (index === place ? isRight : this.results[index]))
  }

  private async fetchNext(): Promise<Problem | undefined> {
    const { problems } = this.services
    const problem = this.player!.problem
    const place = problem.sessionPosition
    if (place) return problems.fetchSessionProblem({ ...place, positionNo: place.positionNo + 1 })
    const filter = { ...this.request, problem: undefined }
    const { collection, difficulty, knowledgeTag, sequenceCategory, excludeSequence = false } = filter
    const ask = () =>
      problems.fetchNextPracticeProblem({ collection, difficulty, knowledgeTag, sequenceCategory, excludeSequence })
    const next = await ask()
    return next?.id === problem.id ? ask() : next
  }

  next() {
    if (!this.player || !this.hasNext) return
    this.alarm.clear()
    void this.advancing.run(async () => {
      try {
        const problem = (await this.upcoming) ?? (await this.fetchNext())
        if (problem) this.open(problem)
        else this.say('noProblemsAvailable')
      } catch {
        this.say('failedToLoadTheNextProblem')
      }
    })
  }

  private say(notice: Sayable) {
    runInAction(() => {
      this.notice = notice
    })
  }

  /** What stands under the board. */
  get message(): Sayable | undefined {
    const { player, streak } = this
    const message = player?.message
    if (!message || this.notice) return this.notice
    if (player.state === 'solved' && message === 'correctBang' && this.isClean && streak > 1) {
      return (texts) => texts.thatsXPuzzlesInARow(streak)
    }
    if (!this.hasLostStreak || !player.wrong) return message
    // The big cross says the rest.
    if (message === 'wrong') return 'streakResetKeepGoing'
    return (texts, locale) => joinSentences(texts.streakResetKeepGoing, sayIn(texts, locale, message))
  }

  get isPerfect(): boolean {
    return this.player?.state === 'solved' && this.isClean
  }

  /** Guests see the solution once they have tried; players with an account once their answer is kept. */
  get canShowSolution(): boolean {
    const { player } = this
    if (!player?.problem.solutionTree || player.isBusy || player.replay || player.tryPlay) return false
    return this.services.session.viewer ? this.isRecorded : this.isFinished
  }

  /** Before the first answer to a problem its solution has a price. */
  get canBuySolution(): boolean {
    const { player } = this
    if (!player?.problem.solutionTree || player.isBusy || player.replay || player.tryPlay) return false
    return this.services.session.viewer !== undefined && !this.isFinished
  }

  /** The player has paid for it: who goes on knows the answer. */
  revealSolution() {
    this.breakStreak()
    this.player?.showSolution()
  }

  solved(answerPath: readonly BoardPoint[], { usedHelp }: { usedHelp: boolean }) {
    this.isFinished = true
    this.note(true)
    this.notice = undefined
    const wrongCount = this.player?.wrongCount ?? 0
    if (this.isClean) {
      this.streak += 1
      const pulse = streakPulse(this.streak)
      if (pulse) this.services.haptics.play(pulse)
    }
    void this.record(wrongCount > 0 ? 'completed_with_mistakes' : 'solved', answerPath, usedHelp)
    if (this.autoNext && this.hasNext) this.alarm.set(solvedShown, this.goOnByItself)
  }

  private goOnByItself() {
    const { player } = this
    if (player?.state !== 'solved' || player.replay || player.tryPlay || this.hasOptionsOpen) return
    this.next()
  }

  mistake() {
    this.notice = undefined
    this.hasLostStreak = Math.max(this.streak, this.endedStreak) > 1
    this.endedStreak = 0
    this.breakStreak()
  }

  helped() {
    this.breakStreak()
  }

  failed(answerPath: readonly BoardPoint[]) {
    this.isFinished = true
    this.endedStreak = this.streak
    this.breakStreak()
    this.note(false)
    const { problem } = this.player!
    if (!this.missed.includes(problem)) this.missed = [...this.missed, problem]
    void this.record('failed', answerPath, false)
  }

  private breakStreak() {
    this.streak = 0
    this.isClean = false
  }

  private async record(status: AttemptResult['status'], answerPath: readonly BoardPoint[], usedHelp: boolean) {
    const { player, services, startedAt } = this
    if (!player || !services.session.viewer) return
    const { problem } = player
    // A problem of a session counts as it first went.
    if (problem.sessionPosition && this.isRecorded) return
    this.isRecorded = true
    const outcome = await sendAttempt(services.attempts, problem, {
      status,
      moveCount: answerPath.length,
      answerPath,
      usedHelp,
      startedAt,
    })
    if (outcome === 'outdated') await this.reload(player)
  }

  /** The problem was changed on the server meanwhile. */
  private async reload(player: ProblemPlayer) {
    const isShown = () => this.isHere && this.player === player
    if (!isShown()) return
    const notice = 'thisProblemWasJustUpdatedTry'
    const { sessionPosition } = player.problem
    const problem = await this.services.problems.fetchSessionProblem(sessionPosition!).catch(() => undefined)
    // The next one may have come meanwhile.
    if (!isShown()) return
    runInAction(() => {
      if (problem) this.open(problem, notice)
      else this.notice = notice
    })
  }

  showHint() {
    this.notice = undefined
    this.player?.showHint()
  }

  restart() {
    this.alarm.clear()
    this.notice = undefined
    this.breakStreak()
    this.startedAt = Date.now()
    this.player?.reset()
    if (this.player) this.services.coach?.tell('puzzleStarted', this.player.problem)
  }

  openOptions(isOpen: boolean) {
    this.hasOptionsOpen = isOpen
  }

  rotate(turns: 1 | 3) {
    this.services.haptics.play('selection')
    this.quarterTurns = (this.quarterTurns + turns) % 4
  }

  private async loadSettings() {
    if (!this.services.session.viewer) return
    const settings = await this.services.settings.fetch().catch(() => undefined)
    if (!settings || this.hasChosen) return
    runInAction(() => {
      this.autoNext = settings.autoAdvanceInProblems
      this.placement.setMode(settings.problemMovePlacementMode === 'CONFIRM' ? 'confirm' : null)
    })
  }

  setAutoNext(on: boolean) {
    this.autoNext = on
    if (!on) this.alarm.clear()
    this.services.tell(on ? 'autoAdvanceEnabled' : 'autoAdvanceDisabled')
    this.keep({ autoAdvanceInProblems: on })
  }

  get confirmsMoves(): boolean {
    return this.placement.mode === 'confirm'
  }

  setConfirmsMoves(on: boolean) {
    this.placement.setMode(on ? 'confirm' : null)
    this.keep({ problemMovePlacementMode: on ? 'CONFIRM' : 'DIRECT' })
  }

  /** What the player chooses now counts, whatever comes from the server later. */
  private keep(change: Parameters<UserSettingsService['update']>[0]) {
    this.hasChosen = true
    if (this.services.session.viewer) this.services.settings.update(change).catch(() => {})
  }
}
