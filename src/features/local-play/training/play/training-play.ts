import { makeAutoObservable, runInAction } from 'mobx'
import { pause } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { EngineAnalysis } from '#core/engine/analysis.ts'
import { findDeadStones } from '#core/engine/estimate/score.ts'
import { leadFor, winRateFor } from '#core/engine/review-formulas.ts'
import type { EngineMove } from '#core/engine/seated-engine.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { type BoardPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import type { TrainingConfig, TrainingLevel } from '../data/config.ts'
import type { SavedTrainingGame } from '../data/stored-game.ts'
import { TrainingGame } from '../data/training-game.ts'
import { chooseAiMove } from '../engine/engine-turn.ts'
import { GameFile, type GameStore } from './game-file.ts'
import type { RetryCheckpoint, TrainingSnapshot } from './launch.ts'
import { evaluateTrainingMove, type MistakeReport, mistakeRule, watchingVisits } from './move-check.ts'
import { type PassWarning, passVisits, questionPass } from './pass-check.ts'
import { StandingTracker, type TrainingStanding } from './standing.ts'

export type TrainingPhase = 'loading' | 'idle' | 'aiThinking' | 'checking' | 'engineFailed'

type Pause = readonly [shortest: number, spread: number]

/** A reply that comes at once hides the player's own stone. */
const usualPause: Pause = [1200, 700]
/** For who wants to play without haste. */
const longPauses: Readonly<Record<TrainingLevel, Pause>> = {
  beginner: [3200, 1200],
  elementary: [4000, 1600],
  intermediate: [5000, 2000],
  advanced: [5000, 2000],
}

/** A game against the engine, in which somebody may watch the player's mistakes. */
export class TrainingGameController {
  phase: TrainingPhase = 'loading'
  standing: TrainingStanding | undefined
  passWarning: PassWarning | undefined
  /** Where there is something left to play is marked on the board. */
  isSuggestionShown = false
  /** The player may take this move back. */
  mistake: MistakeReport | undefined
  /** This move has ended the game. */
  suddenDeath: MistakeReport | undefined
  /** The player has been told how the game ended. */
  isEndSeen = false
  /** Points won against the reviewed game, once they were measured. */
  retryResult: number | undefined
  isRetryShown = false
  /** Whether the player wants to know how the game stands. */
  standingWanted = true
  readonly game: TrainingGame
  readonly checkpoint: RetryCheckpoint | undefined
  readonly bestRetryResults: Map<number, number>

  private tracker: StandingTracker
  /** What the engine last thought, and after how many moves. */
  private lastAnalysis: { readonly moves: number; readonly analysis: EngineAnalysis } | undefined
  /** After so many moves a pass was looked at already. */
  private checkedPass: number | undefined
  private readonly runs = new CurrentRun()
  /** Whatever changes the game by force begins another run; what an older one waited for has no effect. */
  private isCurrent = this.runs.begin()
  private readonly file: GameFile

  constructor(
    private readonly launch: TrainingSnapshot,
    private readonly engine: EngineTable,
    store: GameStore | undefined,
    /** The player has gone on in another window, and is to find that game here too. */
    private readonly openInstead: (game: SavedTrainingGame) => void = () => {},
  ) {
    const { config, human = drawColor(config), moves, copiedMoves, practice = false } = launch
    this.game = new TrainingGame(config, human, moves, copiedMoves)
    this.game.practice = practice
    this.checkpoint = launch.checkpoint
    this.bestRetryResults = launch.bestRetryResults ?? new Map()
    this.tracker = new StandingTracker(config.boardSize)
    this.file = new GameFile(store, launch)
    makeAutoObservable(this, { game: false, bestRetryResults: false }, { autoBind: true, deep: false })
  }

  start() {
    this.phase = 'loading'
    void this.startEngine()
    return this.leave
  }

  /** For good. Who knows earlier than the page goes says so: the next page may look for what was left. */
  leave() {
    void this.stopEngine()
    void this.file.leave(this.game)
  }

  get canMove(): boolean {
    return this.phase === 'idle' && this.game.isHumansTurn && !this.mistake && !this.passWarning && !this.isRetryShown
  }

  get canUndo(): boolean {
    const { moves, copiedMoves, isHumansTurn } = this.game
    return this.phase === 'idle' && isHumansTurn && !this.mistake && moves.length - copiedMoves >= 2
  }

  get isInProgress(): boolean {
    return !this.game.isOver && this.game.moves.length > 0
  }

  /** The game begins with moves of another one. */
  get isFromReview(): boolean {
    return (this.launch.copiedMoves ?? 0) > 0
  }

  /** Moves until the second try is compared with the first; nothing when there is nothing to compare any more. */
  get movesUntilCheck(): number | undefined {
    const isOfReview = this.game.copiedMoves === (this.launch.copiedMoves ?? 0)
    if (!this.checkpoint || !isOfReview || this.retryResult !== undefined) return undefined
    return Math.max(this.checkpoint.targetMoveCount - this.game.moves.length, 0)
  }

  async startEngine() {
    if (this.phase !== 'loading' && this.phase !== 'engineFailed') return
    this.phase = 'loading'
    const { isCurrent } = this
    const isReady = await this.engine.prepare()
    if (!isCurrent()) return
    this.become(isReady ? 'idle' : 'engineFailed')
    if (isReady) this.goOn()
  }

  /** Lets go of the engine, for the estimate, the review, or for good. `goOn` takes the game up again. */
  async stopEngine() {
    this.isCurrent = this.runs.begin()
    if (this.phase === 'aiThinking' || this.phase === 'checking') this.phase = 'idle'
    await this.engine.close()
  }

  /** Lets the engine move when it is its turn, else looks how the player stands. */
  goOn() {
    if (this.phase !== 'idle' || this.mistake) return
    if (this.game.isEnginesTurn) void this.playAiTurn()
    else void this.refreshStanding()
  }

  play(column: number, row: number): boolean {
    if (!this.canMove || !this.game.play({ column, row })) return false
    this.engine.interrupt()
    this.save()
    void this.answerMove()
    return true
  }

  /** Passing at once is often a mistake: the first time in a position, the reasons against it are looked for. */
  async pass() {
    if (!this.canMove && !this.passWarning) return
    const { game, engine, isCurrent } = this
    const { human, moves } = game
    if (this.checkedPass === moves.length) return this.commitTrainingPass()
    this.checkedPass = moves.length
    this.isSuggestionShown = false
    engine.interrupt()
    this.phase = 'checking'
    const analysis = await engine.ask(game.record, (seated) => seated.analyse(human, passVisits, 8))
    if (!isCurrent()) return
    runInAction(() => {
      this.phase = 'idle'
      this.passWarning = questionPass(game.local, human, analysis)
      if (!this.passWarning) void this.commitTrainingPass()
    })
  }

  showSuggestion() {
    this.isSuggestionShown = true
  }

  async commitTrainingPass() {
    const { game, isCurrent } = this
    this.passWarning = undefined
    if (!game.isHumansTurn || this.phase !== 'idle') return
    this.phase = 'checking'
    const dead = await this.findDeadStones()
    if (!isCurrent()) return
    runInAction(() => {
      this.phase = 'idle'
      game.pass(dead)
      this.engine.interrupt()
      this.save()
      this.goOn()
    })
  }

  dismissPassWarning() {
    if (!this.passWarning) return
    this.passWarning = undefined
    void this.refreshStanding()
  }

  undo() {
    if (this.canUndo && this.game.takeBack(2)) this.changeGame()
  }

  takeBackMistake() {
    if (this.mistake && this.game.takeBack(1)) this.changeGame()
  }

  continueAfterMistake() {
    if (!this.mistake) return
    this.mistake = undefined
    this.goOn()
  }

  resign() {
    if (this.game.isOver) return
    this.game.resign(this.game.human)
    this.changeGame()
  }

  retryAfterSuddenDeath() {
    if (!this.suddenDeath) return
    this.game.retryAfterSuddenDeath()
    this.changeGame()
  }

  /** From the first move, as the same colour. */
  restart() {
    this.game.restart()
    this.forgetEvaluations()
    this.changeGame()
  }

  /** From the position of the review once more. */
  retryFromCheckpoint() {
    const { moves = [], copiedMoves = 0 } = this.launch
    if (!this.checkpoint) return
    this.game.restart(moves.slice(0, copiedMoves))
    this.retryResult = undefined
    this.forgetEvaluations()
    this.changeGame()
  }

  playOnAfterRetry() {
    if (!this.isRetryShown) return
    this.isRetryShown = false
    void this.refreshStanding()
  }

  seeEnd() {
    this.isEndSeen = true
  }

  private get isWatched(): boolean {
    return this.standingWanted || mistakeRule(this.game) !== undefined
  }

  private become(phase: TrainingPhase) {
    this.phase = phase
  }

  /** The game is another one than the engine thought of: nothing that was said of it holds. */
  private changeGame() {
    this.isCurrent = this.runs.begin()
    this.engine.abandon()
    this.passWarning = undefined
    this.mistake = undefined
    this.suddenDeath = undefined
    this.isRetryShown = false
    this.checkedPass = undefined
    if (!this.game.isOver) this.isEndSeen = false
    if (this.phase === 'loading') void this.startEngine()
    else if (this.phase !== 'engineFailed') this.phase = 'idle'
    this.save()
    this.goOn()
  }

  private forgetEvaluations() {
    this.lastAnalysis = undefined
    this.tracker = new StandingTracker(this.game.config.boardSize)
    this.standing = undefined
  }

  private save() {
    const { isCurrent } = this
    void this.file.save(this.game).then((other) => {
      if (other && isCurrent() && !this.isFromReview && !this.game.isOver) this.openInstead(other)
    })
  }

  private async answerMove() {
    const { isCurrent } = this
    const report = await this.findMistake()
    if (!isCurrent()) return
    if (!report) {
      this.become('idle')
      return this.goOn()
    }
    runInAction(() => {
      this.phase = 'idle'
      if (this.game.config.mistakeMode === 1) {
        this.mistake = report
        return
      }
      this.suddenDeath = report
      this.game.endBySuddenDeath()
      this.save()
    })
  }

  private async findMistake(): Promise<MistakeReport | false | undefined> {
    const { game, lastAnalysis, isCurrent } = this
    const isMistake = mistakeRule(game)
    if (!isMistake || game.isOver) return false
    const before = lastAnalysis?.moves === game.moves.length - 1 ? lastAnalysis.analysis : undefined
    const onDoubt = () => isCurrent() && this.become('checking')
    return evaluateTrainingMove(this.engine, game, { isMistake, before, onDoubt })
  }

  private async playAiTurn() {
    const { game, engine, isCurrent } = this
    if (!game.isEnginesTurn) return
    this.phase = 'aiThinking'
    const [shortest, spread] = this.launch.isUnhurried ? longPauses[game.config.level] : usualPause
    const [choice] = await Promise.all([
      engine.ask(game.record, (seated) => chooseAiMove(seated, game)),
      pause(shortest + Math.floor(Math.random() * spread)),
    ])
    const dead = choice && !choice.point && !choice.resign ? await this.findDeadStones() : []
    if (!isCurrent()) return
    if (!choice || !this.applyChoice(choice, dead)) {
      this.become('engineFailed')
      // An engine that answers nonsense is not asked again.
      return void engine.close()
    }
    this.become('idle')
    this.save()
    if (this.isCheckDue) await this.measureRetry()
    else await this.refreshStanding()
  }

  /** Only the pass that ends the game needs to know: who leaves the engine's dead stones there has not lost by them. */
  private async findDeadStones(): Promise<readonly BoardPoint[]> {
    const { record, board, toPlay, isNextPassLast } = this.game
    if (!isNextPassLast) return []
    const owners = await this.engine.ask(record, (engine) => engine.ownership(toPlay))
    return owners ? findDeadStones(board, owners.values) : []
  }

  private applyChoice({ point, resign }: EngineMove, dead: readonly BoardPoint[]): boolean {
    const { game } = this
    if (resign) game.resign(opponentOf(game.human))
    else if (point) return game.play(point)
    else game.pass(dead)
    return true
  }

  private get isCheckDue(): boolean {
    return this.movesUntilCheck === 0 && this.game.isHumansTurn
  }

  /** Compares the second try with the reviewed game at the same move. */
  private async measureRetry() {
    const { checkpoint, isCurrent, bestRetryResults } = this
    if (!checkpoint) return
    this.become('checking')
    const analysis = await this.judgePosition()
    if (!isCurrent()) return
    this.become('idle')
    if (analysis?.scoreLeadBlack === undefined) return this.refreshStanding()
    const result = leadFor(this.game.human, analysis.scoreLeadBlack - checkpoint.baselineLead)
    const best = Math.max(bestRetryResults.get(checkpoint.moveNumber) ?? result, result)
    runInAction(() => {
      bestRetryResults.set(checkpoint.moveNumber, best)
      this.retryResult = result
      this.isRetryShown = true
    })
  }

  /** In the background, while the player thinks. */
  private async refreshStanding() {
    const { game, isCurrent } = this
    const count = game.moves.length
    if (!this.isWatched || !game.isHumansTurn) return
    const analysis = await this.judgePosition(1)
    if (!analysis || !isCurrent() || game.moves.length !== count) return
    runInAction(() => {
      this.lastAnalysis = { moves: count, analysis }
      if (analysis.winrateBlack === undefined) return
      this.standing = this.tracker.follow(winRateFor(game.human, analysis.winrateBlack), count + 1)
    })
  }

  private async judgePosition(attempts?: number): Promise<EngineAnalysis | undefined> {
    const { record, moves, human } = this.game
    // The player may have moved on while others had the engine.
    const isReached = () => this.game.moves === moves
    return this.engine.ask(
      record,
      async (engine) => (isReached() ? engine.analyse(human, watchingVisits(engine)) : undefined),
      { attempts },
    )
  }
}

function drawColor({ side }: TrainingConfig): StoneColor {
  if (side !== 'random') return side
  return Math.random() < 0.5 ? 'black' : 'white'
}
