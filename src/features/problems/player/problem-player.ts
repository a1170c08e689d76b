import { makeAutoObservable, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import type { Problem } from '#core/problems/problem.ts'
import { pickHintMove } from '#core/problems/solution.ts'
import type { ShownAnswer } from '../board/answer-marks.ts'
import type { PuzzleCoach } from './puzzle-coach.ts'
import { SolutionReplay } from './solution-replay.ts'
import { BrokenSolution, SolvingBoard } from './solving-board.ts'
import { TryPlay } from './try-play.ts'

/** Whoever hands out the problem: a run, a stage, the daily eight, a lesson. */
export interface ProblemHost {
  /** Solved by these moves of the player. */
  solved(answerPath: readonly BoardPoint[]): void
  /** Also for a move that the rules forbid. */
  mistake?(): void
  /** The first wrong answer since the player last began anew. */
  failed?(answerPath: readonly BoardPoint[]): void
}

export interface ProblemPlayerOptions {
  /** A wrong answer ends the problem; otherwise one begins again from the start position. */
  readonly oneShot?: boolean
  /** The solution may be looked at from the start, and the problem still counts. */
  readonly solutionFree?: boolean
}

export interface ProblemPlayerServices {
  readonly sounds: { play(effect: SoundEffect): unknown }
  readonly coach: PuzzleCoach
}

/** How long a mistake stands on the board. */
const mistakeShown = 1500
const replyPause = 400

/** Solves one problem on the board, wherever it comes from. */
export class ProblemPlayer {
  board: SolvingBoard
  state: 'solving' | 'replying' | 'mistaken' | 'solved' | 'failed' = 'solving'
  hint: BoardPoint | undefined
  wrong: BoardPoint | undefined
  message: Sayable | undefined
  wrongCount = 0
  replay: SolutionReplay | undefined
  tryPlay: TryPlay | undefined

  private isFlawed = false
  private usedHelp = false
  private sawSolution = false
  private isHanded = false
  private hasLeft = false
  private readonly alarm = new Alarm()

  constructor(
    readonly problem: Problem,
    private readonly host: ProblemHost,
    private readonly services: ProblemPlayerServices,
    private readonly options: ProblemPlayerOptions = {},
  ) {
    this.board = new SolvingBoard(problem)
    makeAutoObservable(this, { problem: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    this.hasLeft = false
    this.services.coach.tell('puzzleStarted', this.problem)
    return () => {
      this.hasLeft = true
      this.alarm.clear()
    }
  }

  get isBusy(): boolean {
    return this.state === 'replying' || this.state === 'mistaken'
  }

  get stones(): readonly Move[] {
    return (this.tryPlay ?? this.replay ?? this.board).stones
  }

  get lastMove(): BoardPoint | undefined {
    return this.tryPlay?.moves.at(-1) ?? (this.replay ? this.replay.frame.move : this.board.lastMove)
  }

  /** Whose stone a tap places now; null while taps do nothing. */
  get toPlay(): StoneColor | null {
    if (this.tryPlay) return this.tryPlay.toPlay
    return this.state === 'solving' && !this.replay ? this.board.player : null
  }

  get shownAnswer(): ShownAnswer {
    const isStudying = this.replay || this.tryPlay
    return isStudying ? { solved: false } : { hint: this.hint, wrong: this.wrong, solved: this.state === 'solved' }
  }

  /** Plays the board's effects again when it changes. */
  get effectKey(): string {
    const point = (place: BoardPoint | undefined) => (place ? `${place.column}-${place.row}` : '')
    const state = this.state === 'solved' ? 'solved' : 'active'
    return [this.problem.id, this.stones.length, state, this.wrongCount, point(this.hint), point(this.wrong)].join(':')
  }

  get canHint(): boolean {
    return this.state === 'solving' && !this.board.refuted
  }

  get canShowSolution(): boolean {
    const { oneShot, solutionFree } = this.options
    return Boolean(oneShot && this.problem.solutionTree && (this.isFlawed || solutionFree))
  }

  tap(column: number, row: number): void {
    if (this.tryPlay) this.playTryMove({ column, row })
    else if (this.toPlay) void this.answer({ column, row })
  }

  private async answer(point: BoardPoint) {
    const { board, services } = this
    this.alarm.clear()
    const wasRefuted = board.refuted
    const answer = board.answer(point)
    if (!answer) {
      this.countMistake('illegalMove')
      this.show({ wrong: point, message: 'cannotPlayHere' })
      this.alarm.set(mistakeShown, () => this.show({}))
      return
    }
    const { step, captured } = answer
    if (!step) {
      this.fail(point)
      return
    }
    const leavesTheWay = step.refuted && !wasRefuted
    if (leavesTheWay) {
      this.handFailure()
      this.countMistake('wrongMove')
    }
    services.sounds.play(captured ? 'capture' : 'stonePlace')
    this.show({})
    if (step.replies.length > 0) this.state = 'replying'
    try {
      const isCurrent = () => this.board === board && !this.hasLeft
      const placed = (taken: number) => services.sounds.play(taken ? 'capture' : 'stonePlace')
      if (!(await board.reply(step, replyPause, isCurrent, placed))) return
    } catch (error) {
      if (!(error instanceof BrokenSolution)) throw error
      runInAction(() => {
        this.state = 'failed'
        this.message = 'wrong'
      })
      return
    }
    this.settle(step.outcome, point)
  }

  private settle(outcome: 'continuePlay' | 'solved' | 'failed', point: BoardPoint) {
    if (outcome === 'failed') {
      this.fail(point)
    } else if (outcome === 'solved') {
      this.solve()
    } else {
      this.state = 'solving'
      this.show(this.board.refuted ? { wrong: point, message: 'wrong' } : { message: 'correctKeepGoing' })
    }
  }

  private solve() {
    const { oneShot, solutionFree } = this.options
    this.state = 'solved'
    if (oneShot && this.sawSolution && !solutionFree) {
      this.show({ message: 'youViewedTheAnswerSoThis' })
      return
    }
    this.show({ message: 'correctBang' })
    this.services.sounds.play('correct')
    const { isFlawed, usedHelp } = this
    this.services.coach.tellSolved(this.problem, this.wrongCount, { isFlawed, usedHelp })
    this.host.solved(this.board.answerPath)
  }

  /** A wrong answer stands on the board: the problem is over, or begins again after a moment. */
  private fail(point: BoardPoint) {
    this.handFailure()
    if (this.board.refuted) this.services.sounds.play('wrong')
    else this.countMistake('wrongMove')
    this.show({ wrong: point, message: 'wrong' })
    this.state = this.options.oneShot ? 'failed' : 'mistaken'
    if (!this.options.oneShot) this.alarm.set(mistakeShown, this.beginAgain)
  }

  private countMistake(event: 'illegalMove' | 'wrongMove') {
    this.wrongCount += 1
    if (event === 'wrongMove') this.isFlawed = true
    this.services.sounds.play('wrong')
    this.services.coach.tell(event, this.problem, this.wrongCount, this.usedHelp)
    this.host.mistake?.()
  }

  private handFailure() {
    if (this.isHanded) return
    this.isHanded = true
    this.host.failed?.(this.board.answerPath)
  }

  private show({ hint, wrong, message }: { hint?: BoardPoint; wrong?: BoardPoint; message?: Sayable }) {
    this.hint = hint
    this.wrong = wrong
    this.message = message
  }

  private beginAgain() {
    this.board = new SolvingBoard(this.problem)
    this.state = 'solving'
    this.show({})
  }

  /** What was seen of the solution, and that there were mistakes, stays known. */
  reset() {
    this.alarm.clear()
    this.isHanded = false
    this.wrongCount = 0
    this.replay = undefined
    this.tryPlay = undefined
    this.beginAgain()
  }

  showHint() {
    if (!this.canHint || !this.board.node) return
    const move = pickHintMove(this.board.node, this.board.player)?.move
    if (!move) {
      this.message = 'noHintAvailable'
      return
    }
    this.alarm.clear()
    this.usedHelp = true
    this.show({ hint: move, message: 'correctPointMarkedPlayItYourself' })
    this.services.coach.tell('hintRequested', this.problem, this.wrongCount, true)
  }

  showSolution() {
    if (this.isBusy || this.replay) return
    this.alarm.clear()
    if (!this.options.solutionFree) this.sawSolution = true
    this.usedHelp = true
    this.replay = new SolutionReplay(this.problem)
    this.show({})
    this.services.coach.tell('solutionRevealed', this.problem, this.wrongCount, true)
  }

  /** Back to the problem; one that went wrong begins anew. */
  leaveSolution() {
    if (this.state === 'failed' || this.board.refuted) {
      this.reset()
      return
    }
    this.replay = undefined
    this.endTryPlay()
  }

  tryFromHere() {
    if (!this.replay) return
    this.tryPlay = new TryPlay(this.replay.frame.position, this.replay.toPlay)
    this.message = 'exploreModePlayVariationsFreely'
  }

  private playTryMove(point: BoardPoint) {
    if (!this.tryPlay || this.tryPlay.isFull) return
    const captured = this.tryPlay.play(point)
    this.services.sounds.play(captured === undefined ? 'wrong' : captured > 0 ? 'capture' : 'stonePlace')
  }

  endTryPlay() {
    this.tryPlay = undefined
    this.message = undefined
  }
}
