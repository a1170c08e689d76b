import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import type { Problem } from '#core/problems/problem.ts'
import { pickHintMove } from '#core/problems/solution.ts'
import type { AiSolve } from '../ai-solve/ai-solve.ts'
import type { ShownAnswer } from '../board/answer-marks.ts'
import type { AttemptResult } from '../solve/attempt.ts'
import type { PuzzleCoach } from './puzzle-coach.ts'
import { SolutionReplay } from './solution-replay.ts'
import { BrokenSolution, SolvingBoard } from './solving-board.ts'
import { TryPlay } from './try-play.ts'

/** Whoever hands out the problem: a practice session, a run, a stage, the daily eight, a lesson. */
export interface ProblemHost {
  /** Solved by these moves of the player. */
  solved(answerPath: readonly BoardPoint[]): void
  /** Also for a move that the rules forbid. */
  mistake?(): void
  /** The first wrong answer since the player last began anew. */
  failed?(answerPath: readonly BoardPoint[]): void
}

export interface ProblemPlayerOptions {
  /**
   * What a wrong answer leads to: after a moment the problem begins again (the usual way), it is over, or the player
   * goes on trying moves from where it went wrong.
   */
  readonly afterMistake?: 'restart' | 'end' | 'explore'
  /** The solution may be looked at from the start, and the problem still counts. */
  readonly solutionFree?: boolean
  /** How long the opponent thinks, in milliseconds. */
  readonly replyPause?: number
}

export interface ProblemPlayerServices {
  readonly sounds: { play(effect: SoundEffect): unknown }
  readonly coach: PuzzleCoach
  /** The engine's help with problems that it knows. */
  readonly newAi?: (problem: Problem) => AiSolve | undefined
  /** Keeps a solved problem for the player's numbers, where the host has no way of its own to do so. */
  readonly count?: ((solved: AttemptResult) => void) | undefined
}

const mistakeMessage = 'thatMoveIsWrongSoTry'

/** How long a mistake stands on the board. */
const mistakeShown = 1500

/** Solves one problem on the board, wherever it comes from. */
export class ProblemPlayer {
  board: SolvingBoard
  state: 'solving' | 'replying' | 'mistaken' | 'solved' | 'failed' = 'solving'
  hint: BoardPoint | undefined
  wrong: BoardPoint | undefined
  message: Sayable | undefined
  wrongCount = 0
  usedHelp = false
  replay: SolutionReplay | undefined
  tryPlay: TryPlay | undefined
  /** The free moves began with a wrong answer. */
  isAfterMistake = false

  readonly ai: AiSolve | undefined

  /** There was a wrong answer, now or before a new start. */
  private isFlawed = false
  private sawSolution = false
  private isHanded = false
  private hasLeft = false
  private readonly startedAt = Date.now()
  private readonly alarm = new Alarm()

  constructor(
    readonly problem: Problem,
    private readonly host: ProblemHost,
    private readonly services: ProblemPlayerServices,
    private readonly options: ProblemPlayerOptions = {},
  ) {
    this.board = new SolvingBoard(problem)
    this.ai = services.newAi?.(problem)
    makeAutoObservable(this, { problem: false, ai: false }, { autoBind: true, deep: false })
  }

  start(): () => void {
    this.hasLeft = false
    const dismissCoach = this.services.coach.start()
    this.services.coach.tell('puzzleStarted', this.problem)
    const stopFollowing = reaction(
      () => this.line,
      (line) => this.ai?.follow(line),
    )
    return () => {
      dismissCoach()
      stopFollowing()
      this.ai?.close()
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

  /** How the position on the board came about. */
  get line(): readonly Move[] {
    return this.tryPlay?.line ?? this.replay?.line ?? this.board.moves
  }

  get lastMove(): BoardPoint | undefined {
    const { tryPlay, replay, board, problem } = this
    return tryPlay?.moves.at(-1) ?? (replay ? (replay.at.move?.point ?? problem.lastMove) : board.lastMove)
  }

  /** Whose stone a tap places now; null while taps do nothing. */
  get toPlay(): StoneColor | null {
    if (this.tryPlay) return this.tryPlay.toPlay
    return this.state === 'solving' && !this.replay ? this.board.player : null
  }

  get shownAnswer(): ShownAnswer {
    const isSolved = this.state === 'solved' && !this.replay && !this.tryPlay
    return { hint: this.hint, wrong: this.wrong, solved: isSolved }
  }

  /** What a big tick or cross tells, over the board. */
  get verdict(): { readonly key: string; readonly isRight: boolean; readonly title: PlainTextId } | undefined {
    if (this.shownAnswer.solved) return { key: 'solved', isRight: true, title: 'correctBang' }
    const isJudged = this.wrong && (!this.tryPlay || this.message === mistakeMessage)
    if (!isJudged) return undefined
    const title = this.message === 'cannotPlayHere' ? 'cannotPlayHere' : 'wrong'
    return { key: `wrong:${this.wrongCount}`, isRight: false, title }
  }

  /** Plays the board's effects again when it changes. */
  get effectKey(): string {
    const point = (place: BoardPoint | undefined) => (place ? `${place.column}-${place.row}` : '')
    const { hint, wrong, solved } = this.shownAnswer
    // What plays itself out after the solution is part of the same joy.
    const position = solved ? `solved:${this.board.taken}` : `active:${this.stones.length}`
    return [this.problem.id, position, this.wrongCount, point(hint), point(wrong)].join(':')
  }

  get canHint(): boolean {
    return this.state === 'solving' && !this.board.refuted && !this.replay && !this.tryPlay
  }

  /** Whether a problem that ends with its first mistake may show its solution by now. */
  get canShowSolution(): boolean {
    const { afterMistake, solutionFree } = this.options
    return Boolean(afterMistake === 'end' && this.problem.solutionTree && (this.isFlawed || solutionFree))
  }

  tap(column: number, row: number): void {
    if (this.tryPlay) this.tryMove({ column, row })
    else if (this.toPlay) void this.answer({ column, row })
  }

  private async answer(point: BoardPoint) {
    const { board, options } = this
    this.alarm.clear()
    const before = board.moment
    const answer = board.answer(point)
    if (!answer) {
      this.countMistake('illegalMove')
      this.refuse(point)
      return
    }
    const { step, captured } = answer
    if (!step) {
      this.fail(point, before)
      return
    }
    const isMistake = step.refuted && !before.refuted
    if (isMistake) {
      this.handFailure()
      this.countMistake('wrongMove')
    }
    this.soundStone(captured)
    // Nobody waits for the opponent to hear that it was wrong.
    this.show(isMistake ? { wrong: point, message: 'wrong' } : {})
    if (step.replies.length > 0) this.state = 'replying'
    try {
      const isCurrent = () => this.board === board && !this.hasLeft
      if (!(await board.reply(step, options.replyPause ?? 400, isCurrent, this.soundStone))) return
    } catch (error) {
      if (!(error instanceof BrokenSolution)) throw error
      runInAction(() => {
        this.state = 'failed'
        this.message = 'failedToLoadProblem'
      })
      return
    }
    runInAction(() => {
      if (step.outcome === 'failed' || (step.refuted && options.afterMistake === 'explore')) this.fail(point, before)
      else if (step.outcome === 'solved') this.solve()
      else this.goOn(point)
    })
  }

  private goOn(point: BoardPoint) {
    this.state = 'solving'
    this.show(this.board.refuted ? { wrong: point, message: 'wrong' } : { message: 'correctKeepGoing' })
  }

  private solve() {
    const { afterMistake, solutionFree } = this.options
    this.state = 'solved'
    if (afterMistake === 'end' && this.sawSolution && !solutionFree) {
      this.show({ message: 'youViewedTheAnswerSoThis' })
      return
    }
    const { isFlawed, usedHelp } = this
    this.show({ message: 'correctBang' })
    this.services.sounds.play('correct')
    this.services.coach.tellSolved(this.problem, this.wrongCount, { isFlawed, usedHelp })
    const { board, startedAt } = this
    const { answerPath } = board
    this.host.solved(answerPath)
    const status = isFlawed ? 'completed_with_mistakes' : 'solved'
    this.services.count?.({ status, moveCount: answerPath.length, answerPath, startedAt })
    const isShown = () => this.board === board && !this.hasLeft && !this.replay && !this.tryPlay
    void board.playOut(isShown, this.soundStone)
  }

  private soundStone(captured: number) {
    this.services.sounds.play(captured ? 'capture' : 'stonePlace')
  }

  /** A wrong answer stands on the board, with what the opponent made of it. */
  private fail(point: BoardPoint, before: SolvingBoard['moment']) {
    const { afterMistake } = this.options
    const isCounted = this.board.refuted
    this.handFailure()
    if (!isCounted) this.countMistake('wrongMove')
    else if (afterMistake !== 'explore') this.services.sounds.play('wrong')
    this.show({ wrong: point, message: 'wrong' })
    if (afterMistake === 'explore') {
      this.exploreMistake(before)
    } else if (afterMistake === 'end') {
      this.state = 'failed'
    } else {
      this.state = 'mistaken'
      this.alarm.set(mistakeShown, this.beginAgain)
    }
  }

  /** The wrong moves can be taken back and others tried; behind them the problem waits as it was. */
  private exploreMistake(before: SolvingBoard['moment']) {
    const wrongMoves = this.board.moves.slice(before.moves.length)
    this.board.backTo(before)
    this.state = 'solving'
    this.tryPlay = new TryPlay(before.position, this.board.player, before.moves)
    for (const move of wrongMoves) this.tryPlay.play(move, move.color)
    this.isAfterMistake = true
    this.message = mistakeMessage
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

  /** The rules forbid the move: nothing has changed on the board. */
  private refuse(point: BoardPoint) {
    this.show({ wrong: point, message: 'cannotPlayHere' })
    this.alarm.set(mistakeShown, () => this.show({}))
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
    this.endTryPlay()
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
    this.endTryPlay()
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

  /** Free moves from what the board shows now. */
  explore() {
    if (this.isBusy || this.tryPlay) return
    this.alarm.clear()
    const { line, replay } = this
    const { lastMove, player, position } = this.board
    this.tryPlay = replay
      ? new TryPlay(replay.at.board, replay.at.toPlay, line)
      : new TryPlay(position, lastMove ? opponentOf(lastMove.color) : player, line)
    this.show({ message: 'tryPlayIsOnLocalVariations' })
  }

  get canAskAi(): boolean {
    return Boolean(this.ai && this.ai.status?.supported !== false && !this.isBusy && (!this.replay || this.tryPlay))
  }

  /** Has the engine say what it would play, and lets the player try it out; asked again it falls silent. */
  async askAi() {
    const { ai } = this
    if (!ai || !this.canAskAi) return
    if (ai.isOpen) {
      ai.close()
      return
    }
    this.alarm.clear()
    if (await ai.open(this.line)) this.explore()
  }

  private tryMove(point: BoardPoint) {
    const { tryPlay } = this
    if (!tryPlay) return
    this.alarm.clear()
    if (tryPlay.isFull) {
      this.show({ message: 'tryPlayHasReached128Moves' })
      return
    }
    const captured = tryPlay.play(point)
    if (captured === undefined) {
      this.services.sounds.play('wrong')
      this.refuse(point)
      return
    }
    this.soundStone(captured)
    this.show({})
  }

  undoTryMove() {
    this.tryPlay?.undo()
    this.show({})
  }

  resetTryPlay() {
    this.tryPlay?.reset()
    this.show({})
  }

  endTryPlay() {
    this.alarm.clear()
    this.ai?.close()
    this.tryPlay = undefined
    this.isAfterMistake = false
    this.show({})
  }
}
