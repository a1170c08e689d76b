import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import type { Problem } from '#core/problems/problem.ts'
import { pickHintMove, type SolutionStep } from '#core/problems/solution.ts'
import type { ShownAnswer } from '#features/problems/board/answer-marks.ts'
import type { PuzzleCoach } from '#features/problems/player/puzzle-coach.ts'
import { BrokenSolution, SolvingBoard } from '#features/problems/player/solving-board.ts'
import { TryPlay } from '#features/problems/player/try-play.ts'
import type { Verdict } from '#ui/kit/game/practice-stage.tsx'

/** What the board and the line below it tell of the last move. */
interface Remark {
  readonly hint?: BoardPoint
  readonly wrong?: BoardPoint
  readonly message?: Sayable
}

/** Whoever hands out the problem. */
interface Host {
  /** Something else is asked of the player: the clock stands still. */
  readonly isHeld: boolean
  solved(answerPath: readonly BoardPoint[]): void
  /** The first wrong answer since the problem was opened. */
  failed(answerPath: readonly BoardPoint[]): void
}

interface Services {
  readonly sounds: { play(effect: SoundEffect): unknown }
  readonly coach: Pick<PuzzleCoach, 'tell' | 'tellSolved'>
}

const time = 60
const lateTime = 10
/** How long a forbidden move is marked. */
const refusalShown = 1500
const firstReplyPause = 400
const replyPause = 300

/** A problem of the ladder from its opening on: a minute for each try, and a mistake has to be owned up to. */
export class LadderProblem {
  board: SolvingBoard
  state: 'active' | 'replying' | 'mistaken' | 'solved' | 'broken' = 'active'
  secondsLeft = time
  wrongCount = 0
  usedHint = false
  readonly openedAt = Date.now()
  /** Moves of both sides tried freely; the answer waits behind them as it was. */
  research: TryPlay | undefined

  private remark: Remark = {}
  private researchRemark: Remark = {}
  private isHanded = false
  private isClosed = false
  private readonly clock = new Alarm()
  private readonly refusal = new Alarm()

  constructor(
    readonly problem: Problem,
    private readonly host: Host,
    private readonly services: Services,
  ) {
    this.board = new SolvingBoard(problem)
    makeAutoObservable(this, { problem: false, openedAt: false }, { autoBind: true, deep: false })
    this.runClock()
  }

  /** Another problem comes, or the player leaves. */
  close(): void {
    this.isClosed = true
    this.clock.clear()
    this.refusal.clear()
  }

  private get shown(): Remark {
    return this.research ? this.researchRemark : this.remark
  }

  get message(): Sayable | undefined {
    return this.shown.message
  }

  get isLate(): boolean {
    return this.secondsLeft <= lateTime
  }

  get stones(): readonly Move[] {
    return (this.research ?? this.board).stones
  }

  get lastMove(): BoardPoint | undefined {
    return this.research?.moves.at(-1) ?? this.board.lastMove
  }

  /** Whose stone a tap places now; null while taps do nothing. */
  get toPlay(): StoneColor | null {
    if (this.host.isHeld) return null
    if (this.research) return this.research.toPlay
    return this.state === 'active' ? this.board.player : null
  }

  get shownAnswer(): ShownAnswer {
    return { hint: this.shown.hint, wrong: this.shown.wrong, solved: this.state === 'solved' }
  }

  /** Plays the board's effects again when it changes. */
  get effectKey(): string {
    const { hint, wrong } = this.shown
    const tried = this.research?.moves.length ?? 0
    const points = [hint, wrong].map((point) => (point ? `${point.column}-${point.row}` : ''))
    const position = this.state === 'solved' && !this.research ? this.board.taken : this.stones.length
    return [this.problem.id, position, this.state, this.wrongCount, tried, ...points].join(':')
  }

  get verdict(): Verdict | undefined {
    if (this.research) return undefined
    if (this.state === 'solved') return { key: 'solved', isRight: true, title: 'correctBang' }
    const key = `wrong:${this.wrongCount}`
    if (this.state === 'mistaken') return { key, isRight: false, title: this.secondsLeft === 0 ? 'timeIsUp' : 'wrong' }
    return this.remark.wrong && { key, isRight: false, title: 'cannotPlayHere' }
  }

  tap(column: number, row: number): void {
    if (this.toPlay === null) return
    if (this.research) this.tryMove({ column, row })
    else void this.answer({ column, row })
  }

  private async answer(point: BoardPoint) {
    const { board } = this
    this.refusal.clear()
    const answer = board.answer(point)
    if (!answer) {
      this.countMistake('illegalMove')
      this.refuse(point)
      return
    }
    const { step, captured } = answer
    if (!step) {
      this.fail(point)
      return
    }
    if (step.refuted) this.handFailure()
    this.soundStone(captured)
    this.remark = {}
    if (step.replies.length > 0) this.state = 'replying'
    try {
      if (!(await this.awaitReplies(step))) return
    } catch (error) {
      if (!(error instanceof BrokenSolution)) throw error
      runInAction(() => {
        this.clock.clear()
        this.state = 'broken'
        this.remark = { message: 'failedToLoadProblem' }
      })
      return
    }
    runInAction(() => {
      if (step.outcome === 'failed') this.fail(point)
      else if (step.outcome === 'solved') this.solve()
      else {
        this.state = 'active'
        this.remark = { message: step.refuted ? 'wrong' : 'correctKeepGoing' }
      }
    })
  }

  /** False when the player began anew or left meanwhile. */
  private async awaitReplies(step: SolutionStep): Promise<boolean> {
    const { board } = this
    const isCurrent = () => this.board === board && !this.isClosed
    for (const [index, reply] of step.replies.entries()) {
      const wait = index === 0 ? firstReplyPause : replyPause
      if (!(await board.reply({ ...step, replies: [reply] }, wait, isCurrent, this.soundStone))) return false
    }
    return board.reply({ ...step, replies: [] }, 0, isCurrent, this.soundStone)
  }

  private solve() {
    const { services, problem, wrongCount, usedHint } = this
    this.clock.clear()
    this.state = 'solved'
    this.remark = { message: 'correctBang' }
    services.coach.tellSolved(problem, wrongCount, { isFlawed: wrongCount > 0, usedHelp: usedHint })
    services.sounds.play('correct')
    this.host.solved(this.board.answerPath)
    void this.board.playOut(() => !this.isClosed && !this.research, this.soundStone)
  }

  private soundStone(captured: number) {
    this.services.sounds.play(captured ? 'capture' : 'stonePlace')
  }

  private fail(point: BoardPoint) {
    this.handFailure()
    this.countMistake('wrongMove')
    this.state = 'mistaken'
    this.remark = { wrong: point, message: 'thatMoveDoesNotWorkConfirm' }
  }

  private handFailure() {
    this.clock.clear()
    if (this.isHanded) return
    this.isHanded = true
    this.host.failed(this.board.answerPath)
  }

  private countMistake(event: 'illegalMove' | 'wrongMove') {
    this.wrongCount += 1
    this.services.sounds.play('wrong')
    this.services.coach.tell(event, this.problem, this.wrongCount, this.usedHint)
  }

  /** The rules forbid the move: nothing has changed on the board. */
  private refuse(wrong: BoardPoint) {
    const remark = { wrong, message: 'cannotPlayHere' } as const
    if (this.research) this.researchRemark = remark
    else this.remark = remark
    this.refusal.set(refusalShown, () =>
      runInAction(() => {
        if (this.research) this.researchRemark = {}
        else this.remark = {}
      }),
    )
  }

  private runClock() {
    this.clock.set(1000, this.tick)
  }

  private tick() {
    if (this.state === 'active' && !this.research && !this.host.isHeld) {
      this.secondsLeft -= 1
      if (this.secondsLeft <= 0) {
        this.endTime()
        return
      }
    }
    this.runClock()
  }

  private endTime() {
    this.refusal.clear()
    this.services.sounds.play('wrong')
    this.wrongCount += 1
    this.state = 'mistaken'
    this.remark = { message: 'timeIsUpConfirmToTry' }
  }

  /** The player has seen the mistake: the same problem from its start. */
  tryAgain() {
    if (this.state !== 'mistaken') return
    this.refusal.clear()
    this.board = new SolvingBoard(this.problem)
    this.state = 'active'
    this.remark = {}
    this.secondsLeft = time
    this.runClock()
  }

  get canHint(): boolean {
    return this.state === 'active' && !this.research && !this.host.isHeld
  }

  /** The move that a hint would show. Out of a lost line none leads back. */
  get hintMove(): BoardPoint | undefined {
    const { node, player, refuted } = this.board
    return node && !refuted ? pickHintMove(node, player)?.move : undefined
  }

  showHint(hint: BoardPoint) {
    this.usedHint = true
    this.remark = { hint, message: 'correctPointMarkedPlayItYourself' }
    this.services.coach.tell('hintRequested', this.problem, this.wrongCount, true)
  }

  say(message: Sayable) {
    this.remark = { ...this.remark, message }
  }

  toggleResearch() {
    if (this.host.isHeld || this.state !== 'active') return
    this.refusal.clear()
    if (this.remark.wrong) this.remark = {}
    this.research = this.research ? undefined : new TryPlay(this.board.position, this.board.player)
    this.researchRemark = { message: 'triedMovesStayOnThisDevice' }
  }

  private tryMove(point: BoardPoint) {
    const { research, services } = this
    this.refusal.clear()
    if (research!.isFull) {
      this.researchRemark = { message: 'tryPlayHasReached128Moves' }
      return
    }
    const captured = research!.play(point)
    if (captured === undefined) {
      services.sounds.play('wrong')
      this.refuse(point)
      return
    }
    services.sounds.play(captured ? 'capture' : 'stonePlace')
    this.researchRemark = {}
  }

  undoResearch() {
    this.research?.undo()
    this.researchRemark = {}
  }

  resetResearch() {
    this.research?.reset()
    this.researchRemark = { message: 'triedMovesStayOnThisDevice' }
  }
}
