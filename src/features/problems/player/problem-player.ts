import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm, pause } from '#core/alarm.ts'
import { Countdown } from '#core/countdown.ts'
import { CurrentRun } from '#core/current-run.ts'
import { GamePosition } from '#core/go/game-position.ts'
import type { BoardPoint, Move, StoneColor } from '#core/go/stone.ts'
import { joinSentences, type Sayable } from '#core/l10n/say.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import { type AnswerPath, type Judge, type Judgement, solutionJudge } from '#core/problems/judge.ts'
import { playOut } from '#core/problems/play-out.ts'
import { buildProblemPosition, type Problem } from '#core/problems/problem.ts'
import type { Verdict } from '#ui/kit/game/practice-stage.tsx'
import type { AiSolve } from '../ai-solve/ai-solve.ts'
import type { ShownAnswer } from '../board/answer-marks.ts'
import type { AttemptResult } from '../solve/attempt.ts'
import { problemTexts } from '../texts.ts'
import { defeatIn, tryOthers } from './defeats.ts'
import type { PuzzleCoach } from './puzzle-coach.ts'
import { SolutionReplay } from './solution-replay.ts'
import { TryPlay } from './try-play.ts'

/** Whoever asks the question: a practice session, a run, a stage, the daily eight, the ladder, a lesson, an exam. */
export interface ProblemHost {
  /** Solved by these moves of the player, alone or with a hint. */
  solved(answerPath: AnswerPath, how: { readonly usedHelp: boolean }): void
  /** Also for a move that the rules forbid, and when the time is up. */
  mistake?(): void
  /** A hint, or what the engine would play, was shown before the problem was solved. */
  helped?(): void
  /** The first wrong answer since the player last began anew. */
  failed?(answerPath: AnswerPath): void
}

export interface ProblemPlayerOptions {
  /** Who knows whether an answer is right; without one the problem's own solution. */
  readonly judge?: Judge | undefined
  /**
   * What a wrong answer leads to: after a moment the problem begins again (the usual way), or once the player has owned
   * up to it; it is over; or the player goes on trying moves from where it went wrong.
   */
  readonly afterMistake?: 'restart' | 'confirm' | 'end' | 'explore'
  /** The solution may be looked at from the start, and the problem still counts. */
  readonly solutionFree?: boolean
  /** How long the opponent thinks, in milliseconds. */
  readonly replyPause?: number
  /** The time for each try. */
  readonly seconds?: number
  /** Solved with a hint it brings no point, and the player is told so. */
  readonly scoresAlone?: boolean
  /** The coach says nothing to the question itself. */
  readonly isQuiet?: boolean
}

export interface ProblemPlayerServices {
  readonly sounds: { play(effect: SoundEffect): unknown }
  readonly coach?: Pick<PuzzleCoach, 'start' | 'tell' | 'tellSolved'>
  /** The engine's help with problems that it knows. */
  readonly newAi?: (problem: Problem) => AiSolve | undefined
  /** Keeps what was solved and what went wrong, where the host has no way of its own to do so. */
  readonly count?: ((attempt: AttemptResult) => void) | undefined
}

/** What the board and the line below it tell of the last move. */
interface Remark {
  readonly hint?: BoardPoint | undefined
  readonly wrong?: BoardPoint | undefined
  readonly message?: Sayable | undefined
}

/** How long a mistake stands on the board. */
const mistakeShown = 1500

/** A chase that is decided runs to its end so fast: each stone takes this long, but all together no more than that. */
const chaseStep = 200
const chaseTime = 900

/**
 * A question on a board, from its first move to the last: the answer is judged, the opponent's moves fall, and the player
 * may look for help or try other moves.
 *
 *     new ProblemPlayer(problem, host, services)                                  // by the problem's own solution
 *     new ProblemPlayer(boardQuestion({ id, boardSize, playerToMove, initialStones }), host, services, {
 *       judge: serverJudge((path) => lessons.submitAnswer(segment, path)),        // exams: hints and solution stay hidden
 *     })
 *
 * `PlayerBoard` shows its board, `ProblemStage` with all that belongs around it; `ProblemPlayerView` makes both with the usual
 * tools. A new question is a new player: `useController((get) => new ProblemPlayer(…), question.id)`.
 */
export class ProblemPlayer {
  /** How far the answer has come, whatever the board shows. */
  at: GamePosition
  /** The player's own moves: what is judged. */
  path: AnswerPath = []
  state: 'solving' | 'judging' | 'replying' | 'mistaken' | 'solved' | 'failed' | 'broken' = 'solving'
  /** The player has left the right way: nothing that follows solves the problem. */
  isWrong = false
  wrongCount = 0
  usedHelp = false
  replay: SolutionReplay | undefined
  tryPlay: TryPlay | undefined
  /** The free moves began with a wrong answer. */
  isAfterMistake = false
  /** Something else is asked of the player: no move is taken, and the clock stands still. */
  isHeld = false

  readonly ai: AiSolve | undefined
  readonly clock = new Countdown(() => this.endTime())
  readonly startedAt = Date.now()

  private remark: Remark = {}
  /** What was shown before moves were only tried. */
  private remarkBehind: Remark = {}
  /** There was a wrong answer, now or before a new start. */
  private isFlawed = false
  private sawSolution = false
  private isHanded = false
  private readonly begin: GamePosition
  private readonly judge: Judge
  /** Work that waits for an answer or a stone; who begins anew or leaves ends it. */
  private readonly runs = new CurrentRun()
  private readonly alarm = new Alarm()

  constructor(
    readonly problem: Problem,
    private readonly host: ProblemHost,
    private readonly services: ProblemPlayerServices,
    private readonly options: ProblemPlayerOptions = {},
  ) {
    this.begin = new GamePosition(buildProblemPosition(problem), problem.playerToMove)
    this.at = this.begin
    this.judge = options.judge ?? solutionJudge(problem)
    this.ai = services.newAi?.(problem)
    makeAutoObservable<this, 'begin' | 'judge'>(
      this,
      { problem: false, ai: false, clock: false, startedAt: false, begin: false, judge: false },
      { autoBind: true, deep: false },
    )
    this.startClock()
    this.clock.hold()
  }

  start(): () => void {
    const { coach } = this.services
    const dismissCoach = coach?.start()
    if (!this.options.isQuiet) coach?.tell('puzzleStarted', this.problem)
    const stops = [
      reaction(
        () => this.line,
        (line) => this.ai?.follow(line),
      ),
      reaction(
        // Whoever has gone wrong is only shown why.
        () => this.isThinking && !this.isWrong,
        (isThinking) => (isThinking ? this.clock.goOn() : this.clock.hold()),
        { fireImmediately: true },
      ),
    ]
    return () => {
      for (const stop of stops) stop()
      dismissCoach?.()
      this.ai?.close()
      this.runs.cancel()
      this.alarm.clear()
      this.clock.hold()
    }
  }

  hold(isHeld: boolean) {
    this.isHeld = isHeld
  }

  get player(): StoneColor {
    return this.problem.playerToMove
  }

  get isBusy(): boolean {
    return this.state === 'judging' || this.state === 'replying' || this.state === 'mistaken'
  }

  /** It is the player's turn to answer. */
  private get isThinking(): boolean {
    return this.state === 'solving' && !this.replay && !this.tryPlay && !this.isHeld
  }

  /** What the board shows. */
  get shown(): GamePosition {
    return (this.tryPlay ?? this.replay ?? this).at
  }

  get stones(): readonly Move[] {
    return this.shown.stones
  }

  /** How the position on the board came about. */
  get line(): readonly Move[] {
    return this.shown.moves.flatMap(({ color, point }) => (point ? [{ ...point, color }] : []))
  }

  get lastMove(): BoardPoint | undefined {
    const { move } = this.shown
    return move ? move.point : this.problem.lastMove
  }

  /** Whose stone a tap places now; null while taps do nothing. */
  get toPlay(): StoneColor | null {
    if (this.isHeld) return null
    return this.tryPlay ? this.tryPlay.toPlay : this.isThinking ? this.player : null
  }

  get hint(): BoardPoint | undefined {
    return this.remark.hint
  }

  get wrong(): BoardPoint | undefined {
    return this.remark.wrong
  }

  get message(): Sayable | undefined {
    return this.remark.message
  }

  get shownAnswer(): ShownAnswer {
    const isSolved = this.state === 'solved' && !this.replay && !this.tryPlay
    return { hint: this.hint, wrong: this.wrong, solved: isSolved }
  }

  /** What a big tick or cross tells, over the board. */
  get verdict(): Verdict | undefined {
    const { message, wrongCount, options, clock } = this
    if (this.shownAnswer.solved) return { key: 'solved', isRight: true, title: 'correctBang' }
    if (this.tryPlay && !(this.isAfterMistake && message !== 'cannotPlayHere')) return undefined
    const isLate = this.state === 'mistaken' && options.seconds && clock.left === 0
    if (!isLate && !this.wrong) return undefined
    const title = isLate ? 'timeIsUp' : message === 'cannotPlayHere' ? 'cannotPlayHere' : 'wrong'
    return { key: `wrong:${wrongCount}`, isRight: false, title }
  }

  /** Plays the board's effects again when it changes. */
  get effectKey(): string {
    const point = (place: BoardPoint | undefined) => (place ? `${place.column}-${place.row}` : '')
    const { hint, wrong, solved } = this.shownAnswer
    // What plays itself out after the solution is part of the same joy.
    const taken = this.at.moves.reduce((sum, { captured }) => sum + captured.length, 0)
    const position = solved ? `solved:${taken}` : `active:${this.stones.length}`
    return [this.problem.id, position, this.wrongCount, point(hint), point(wrong)].join(':')
  }

  /** Solved after a look at the solution, where that does not count: the player has to begin again. */
  get isInVain(): boolean {
    const { afterMistake, solutionFree } = this.options
    return this.state === 'solved' && afterMistake === 'end' && this.sawSolution && !solutionFree
  }

  /** Whether a problem that ends with its first mistake may show its solution by now. */
  get canShowSolution(): boolean {
    const { afterMistake, solutionFree } = this.options
    return Boolean(afterMistake === 'end' && this.judge.solution && (this.isFlawed || solutionFree))
  }

  // Answering

  tap(column: number, row: number): void {
    if (this.toPlay === null) return
    if (this.tryPlay) this.tryMove({ column, row })
    else void this.answer({ column, row })
  }

  pass(): void {
    if (this.isThinking) void this.answer(undefined)
  }

  private async answer(point: BoardPoint | undefined) {
    const before = this.at
    this.alarm.clear()
    const next = before.after({ color: this.player, point })
    if (!next) {
      this.countMistake('illegalMove')
      this.refuse(point!)
      return
    }
    const isCurrent = this.runs.begin()
    this.at = next
    this.path = [...this.path, point]
    const coming = this.judge.answer(this.path)
    if (!(coming instanceof Promise)) {
      await this.follow(coming, before, isCurrent)
      return
    }
    this.state = 'judging'
    this.show({})
    this.soundStone()
    const judgement = await coming.catch(() => undefined)
    if (!isCurrent()) return
    if (judgement) await this.follow(judgement, before, isCurrent)
    else runInAction(() => this.takeBack(before))
  }

  private async follow(judgement: Judgement, before: GamePosition, isCurrent: () => boolean) {
    const { outcome, replies, refuted } = judgement
    const point = this.path.at(-1)
    const wasWrong = this.isWrong
    runInAction(() => {
      this.isWrong ||= refuted || outcome === 'failed'
      // Whoever leaves before it is answered has been wrong all the same.
      if (this.isWrong) this.handFailure()
      if (this.state !== 'judging' && (replies.length > 0 || !this.isWrong)) this.soundStone()
      this.show({})
      this.state = replies.length > 0 ? 'replying' : 'solving'
    })
    for (const [index, reply] of replies.entries()) {
      await pause(this.options.replyPause ?? (index > 0 ? 300 : 400))
      if (!isCurrent()) return
      const next = this.at.after(reply)
      if (!next) {
        // What another judge has thought of the answer counts without it.
        if (!this.judge.solution) continue
        runInAction(this.giveUp)
        return
      }
      runInAction(() => {
        this.at = next
      })
      this.soundStone()
    }
    runInAction(() => {
      if (outcome === 'broken') {
        this.giveUp()
        return
      }
      // The opponent shows why before anybody says that it was wrong.
      if (this.isWrong) {
        if (!wasWrong) this.countMistake('wrongMove')
        this.show({ wrong: point, message: 'wrong' })
      }
      if (outcome === 'failed' || (this.isWrong && this.options.afterMistake === 'explore')) this.fail(before)
      else if (outcome === 'solved') this.solve(isCurrent)
      else {
        this.state = 'solving'
        if (!this.isWrong) this.show({ message: 'correctKeepGoing' })
      }
    })
  }

  /** Nobody has judged the move. */
  private takeBack(before: GamePosition) {
    this.at = before
    this.path = this.path.slice(0, -1)
    this.state = 'solving'
    this.show({ message: 'couldNotSubmitTryAgain' })
  }

  /** An answer that the rules forbid: not the player's fault. */
  private giveUp() {
    this.state = 'broken'
    this.show({ message: 'failedToLoadProblem' })
  }

  private solve(isCurrent: () => boolean) {
    this.state = 'solved'
    if (this.isInVain) {
      this.show({ message: 'youViewedTheAnswerSoThis' })
      return
    }
    const { isFlawed, usedHelp, services } = this
    this.show({ message: 'correctBang' })
    services.sounds.play('correct')
    services.coach?.tellSolved(this.problem, this.wrongCount, { isFlawed, usedHelp })
    this.host.solved(this.path, { usedHelp })
    this.count(isFlawed ? 'completed_with_mistakes' : 'solved')
    void this.playOut(() => isCurrent() && !this.replay && !this.tryPlay)
  }

  private count(status: AttemptResult['status']) {
    const { path, startedAt, usedHelp } = this
    const answerPath = path.filter((point) => point !== undefined)
    this.services.count?.({ status, moveCount: path.length, answerPath, startedAt, usedHelp })
  }

  /** Stones that the player was to capture, and has caught, come off the board by themselves, so that nobody doubts it. */
  private async playOut(isShown: () => boolean) {
    if (this.problem.problemType !== 'capture' || this.at.move?.captured.length) return
    // First the player shall see that it was right.
    await pause(chaseStep)
    const moves = playOut(this.at.board, this.player)
    for (const { color, column, row } of moves) {
      const next = isShown() && this.at.after({ color, point: { column, row } })
      if (!next) return
      runInAction(() => {
        this.at = next
      })
      this.soundStone()
      await pause(Math.min(chaseStep, chaseTime / moves.length))
    }
  }

  private soundStone() {
    this.services.sounds.play(this.shown.move?.captured.length ? 'capture' : 'stonePlace')
  }

  // Mistakes

  /** A wrong answer stands on the board, with what the opponent made of it. */
  private fail(before: GamePosition) {
    const { afterMistake } = this.options
    const defeat = this.at.before === before ? undefined : defeatIn(this.problem.problemType)
    if (afterMistake === 'explore') this.exploreMistake(before)
    else if (afterMistake === 'end') this.state = 'failed'
    else {
      this.state = 'mistaken'
      if (afterMistake === 'confirm') this.say('thatMoveDoesNotWorkConfirm')
      else this.alarm.set(mistakeShown, this.beginAgain)
    }
    // How it was answered can be seen; this says what it means.
    if (!defeat) return
    if (afterMistake === 'explore') this.say((_, locale) => defeat[locale] + tryOthers[locale])
    else if (afterMistake === 'confirm') {
      this.say((texts, locale) => joinSentences(defeat[locale], texts.thatMoveDoesNotWorkConfirm))
    } else this.say(defeat)
  }

  /** The wrong moves can be taken back and others tried; behind them the problem waits as it was. */
  private exploreMistake(before: GamePosition) {
    this.tryPlay = new TryPlay(before, this.at)
    this.remarkBehind = {}
    this.at = before
    this.path = this.path.slice(0, -1)
    this.isWrong = false
    this.state = 'solving'
    this.isAfterMistake = true
    this.say('thatMoveIsWrongSoTry')
  }

  private countMistake(event: 'illegalMove' | 'wrongMove') {
    this.wrongCount += 1
    if (event === 'wrongMove') this.isFlawed = true
    this.services.sounds.play('wrong')
    this.services.coach?.tell(event, this.problem, this.wrongCount, this.usedHelp)
    this.host.mistake?.()
  }

  private handFailure() {
    if (this.isHanded) return
    this.isHanded = true
    this.host.failed?.(this.path)
    this.count('failed')
  }

  private endTime() {
    this.alarm.clear()
    this.services.sounds.play('wrong')
    this.wrongCount += 1
    this.state = 'mistaken'
    this.show({ message: 'timeIsUpConfirmToTry' })
    this.host.mistake?.()
  }

  /** The rules forbid the move: nothing has changed on the board. */
  private refuse(point: BoardPoint) {
    this.show({ wrong: point, message: 'cannotPlayHere' })
    this.alarm.set(mistakeShown, () => this.show({}))
  }

  private show(remark: Remark) {
    this.remark = remark
  }

  say(message: Sayable | undefined) {
    this.remark = { ...this.remark, message }
  }

  /** The player has seen the mistake: the same problem from its start. */
  tryAgain() {
    if (this.state === 'mistaken') this.beginAgain()
  }

  private beginAgain() {
    this.runs.cancel()
    this.alarm.clear()
    this.at = this.begin
    this.path = []
    this.isWrong = false
    this.state = 'solving'
    this.show({})
    this.startClock()
  }

  private startClock() {
    const { seconds } = this.options
    if (seconds) this.clock.start(1000 * seconds)
  }

  /** That there were mistakes stays known, and what was seen of the solution. */
  reset() {
    this.isHanded = false
    this.wrongCount = 0
    this.replay = undefined
    this.endTryPlay()
    this.beginAgain()
  }

  // Help

  get canHint(): boolean {
    return this.isThinking && !this.isWrong && this.judge.hint !== undefined
  }

  /** What a hint would show. */
  get hintMove(): BoardPoint | undefined {
    return this.canHint ? this.judge.hint!(this.path) : undefined
  }

  showHint() {
    if (!this.canHint) return
    const { hintMove } = this
    if (!hintMove) {
      this.say('noHintAvailable')
      return
    }
    this.alarm.clear()
    this.takeHelp()
    const { scoresAlone } = this.options
    this.show({ hint: hintMove, message: scoresAlone ? problemTexts.noPoint : 'correctPointMarkedPlayItYourself' })
    this.services.coach?.tell('hintRequested', this.problem, this.wrongCount, true)
  }

  showSolution() {
    if (this.isBusy || this.replay || !this.judge.solution) return
    this.alarm.clear()
    if (!this.options.solutionFree) this.sawSolution = true
    this.usedHelp = true
    this.endTryPlay()
    this.replay = new SolutionReplay(this.begin.along(this.judge.solution()))
    this.show({})
    this.services.coach?.tell('solutionRevealed', this.problem, this.wrongCount, true)
  }

  /** Back to the problem; one that went wrong begins anew. */
  leaveSolution() {
    if (this.state === 'failed' || this.isWrong) {
      this.reset()
      return
    }
    this.replay = undefined
    this.endTryPlay()
    this.show({})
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
    if (!(await ai.open(this.line))) return
    const isLate = this.state === 'solved'
    this.explore()
    if (isLate) return
    this.takeHelp()
    if (this.options.scoresAlone) this.say(problemTexts.noPoint)
  }

  /** What is solved now, the player has not solved alone. */
  private takeHelp() {
    this.usedHelp = true
    this.host.helped?.()
  }

  /** One step on sounds like the move that it is. */
  showStep(step: number) {
    const { replay } = this
    if (!replay || this.tryPlay) return
    const isNext = step === replay.step + 1
    replay.goTo(step)
    if (isNext) this.soundStone()
  }

  // Free moves

  /** Free moves from what the board shows now. */
  explore() {
    if (this.isBusy || this.tryPlay || this.isHeld) return
    this.alarm.clear()
    this.remarkBehind = this.message === 'cannotPlayHere' ? {} : this.remark
    this.tryPlay = new TryPlay(this.shown)
    this.show({ message: this.replay ? 'triedMovesStayOnThisDevice' : 'tryPlayIsOnLocalVariations' })
  }

  private tryMove(point: BoardPoint) {
    const { tryPlay } = this
    if (!tryPlay) return
    this.alarm.clear()
    if (tryPlay.isFull) {
      this.show({ message: 'tryPlayHasReached128Moves' })
      return
    }
    if (tryPlay.play(point) === undefined) {
      this.services.sounds.play('wrong')
      this.refuse(point)
      return
    }
    this.soundStone()
    this.show({ message: 'exploreModePlayVariationsFreely' })
  }

  undoTryMove() {
    this.tryPlay?.undo()
    this.show({ message: 'exploreModePlayVariationsFreely' })
  }

  resetTryPlay() {
    this.tryPlay?.reset()
    this.show({ message: 'tryPlayIsOnLocalVariations' })
  }

  endTryPlay() {
    this.alarm.clear()
    this.ai?.close()
    if (this.tryPlay) this.show(this.remarkBehind)
    this.tryPlay = undefined
    this.isAfterMistake = false
  }
}
