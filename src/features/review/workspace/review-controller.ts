import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { Line } from '#core/engine/analysis.ts'
import { PositionEstimateController } from '#core/engine/estimate/controller.ts'
import type { PositionEstimator } from '#core/engine/estimate/estimator.ts'
import type { AuthoritativeGameState } from '#core/engine/estimate/game-state.ts'
import { weighMoves } from '#core/engine/judge-game.ts'
import { bestLines, betterLines, isMistake, worstMistakes } from '#core/engine/judged-move.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { GoMoveRejectionReason } from '#core/go/board-position.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import { positionDigest } from '#core/go/game-replay.ts'
import { SgfReplayException } from '#core/go/sgf-replay-exception.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'
import { SayableError } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import type { Haptic, Haptics } from '#core/platform/haptics.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { SoundEffect, SoundEffectsController } from '#core/platform/sound-effects.ts'
import { Task } from '#core/task.ts'
import type { ReviewKeyMove } from '../analysis.ts'
import type { GameAnalyses } from '../analysis-service.ts'
import type { ReviewShelf } from '../kept-review.ts'
import { type GameToReview, playThrough, type ReviewedGame } from '../reviewed-game.ts'
import type { MistakeKeeper } from '../save-problem.ts'
import { GameAnalysis } from './game-analysis.ts'
import type { ProblemMoveFilter } from './problem-moves.tsx'
import { SecondTry } from './second-try.ts'

export interface ReviewServices {
  readonly load: () => Promise<GameToReview>
  readonly keeper?: MistakeKeeper | undefined
  /** Missing for a game that the server doesn't keep: this device reviews it. */
  readonly analyses?: GameAnalyses | undefined
  readonly shelf?: ReviewShelf | undefined
  readonly table: EngineTable
  readonly estimator: Pick<PositionEstimator, 'estimate'>
  readonly lifecycle: Lifecycle
  readonly sounds: Pick<SoundEffectsController, 'play'>
  readonly haptics: Haptics
}

/** Moves that are tried from a position of the game, or a line that is played out there. */
interface Branch {
  /** The position of the game, and those that the moves led to. */
  readonly positions: readonly GamePosition[]
  /** Who plays next, where that was chosen. */
  readonly side?: StoneColor | undefined
  /** Known before: its moves are only gone through. */
  readonly line?: Line | undefined
}

const longestBranch = 128
const stepMs = 750

/** The review of a finished game: where one stands in it, what is tried from there, and what is known of it. */
export class ReviewController {
  load: 'loading' | 'ready' | 'empty' | 'missing' | 'loadError' | 'parseError' = 'loading'
  game: ReviewedGame | undefined
  analysis: GameAnalysis | undefined
  /** So many moves of the game are on the board. */
  at = 0
  /** The key move that somebody went to, by its number: the board shows the position before. */
  chosenNumber: number | undefined
  branch: Branch | undefined
  /** A line is played out by itself. */
  isPlaying = false
  challenge: SecondTry | undefined
  estimate: PositionEstimateController | undefined
  filter: ProblemMoveFilter = { includesInaccuracies: false, sort: 'chronological' }
  /** The player wants to see what the engine of this device would play, wherever they go in the game. */
  wantsSuggestions = false
  suggested: readonly Line[] | undefined
  suggesting: 'no' | 'running' | 'failed' = 'no'

  /** The mistakes that are kept to be met again, by their numbers. */
  kept: ReadonlySet<number> = new Set()
  readonly keeping = new Task()

  private readonly loads = new CurrentRun()
  private readonly suggestions = new CurrentRun()
  private readonly next = new Alarm()
  private leaveEstimate: (() => void) | undefined
  private stopAnalysis: (() => void) | undefined
  /** The player has gone somewhere in the game. */
  private hasMoved = false

  constructor(
    private readonly services: ReviewServices,
    /** Where the address leads to. */
    private readonly firstMove?: number,
  ) {
    makeAutoObservable<
      this,
      'services' | 'firstMove' | 'loads' | 'suggestions' | 'next' | 'leaveEstimate' | 'stopAnalysis'
    >(
      this,
      {
        services: false,
        firstMove: false,
        loads: false,
        suggestions: false,
        next: false,
        leaveEstimate: false,
        stopAnalysis: false,
      },
      { autoBind: true, deep: false },
    )
  }

  start(): () => void {
    void this.open()
    return () => {
      this.loads.cancel()
      this.keeping.leave()
      this.leave()
      this.closeEstimate()
      this.leaveAnalysis()
    }
  }

  get mode(): 'browse' | 'tryPlay' | 'estimate' {
    return this.estimate ? 'estimate' : this.branch ? 'tryPlay' : 'browse'
  }

  get last(): number {
    return (this.game?.positions.length ?? 1) - 1
  }

  /** What the board shows. */
  get position(): GamePosition | undefined {
    return this.branch?.positions.at(-1) ?? this.game?.positions[this.at]
  }

  get found() {
    return this.analysis?.found
  }

  /** The move that lost the game, where there was one. */
  get turningPoint(): number | undefined {
    const number = this.found?.summary.decidingMove
    return this.found?.keyMoves.some(({ moveNumber }) => moveNumber === number) ? number : undefined
  }

  /** As the list shows them. */
  get keyMoves(): readonly ReviewKeyMove[] {
    const { side, includesInaccuracies, sort } = this.filter
    const shown = (this.found?.keyMoves ?? []).filter(
      (move) => (!side || move.color === side) && (includesInaccuracies || isMistake(move)),
    )
    if (sort === 'chronological') return shown
    return [...shown].sort((a, b) => (b[sort] ?? -1) - (a[sort] ?? -1) || a.moveNumber - b.moveNumber)
  }

  /** The key move that the board is about: one that was chosen, else the mistake that was just played there. */
  get keyMove(): ReviewKeyMove | undefined {
    const { chosenNumber, at, found, filter } = this
    const move = found?.keyMoves.find(({ moveNumber }) => moveNumber === (chosenNumber ?? at))
    const isTold = chosenNumber !== undefined || filter.includesInaccuracies || (move && isMistake(move))
    return isTold ? move : undefined
  }

  /** Whoever plays next on the branch. */
  get toPlay(): StoneColor {
    return this.branch?.side ?? this.position?.toPlay ?? 'black'
  }

  get triedMoves(): number {
    return (this.branch?.positions.length ?? 1) - 1
  }

  get isBranchFull(): boolean {
    return this.triedMoves >= longestBranch
  }
  /** Moves of one's own can be made. */
  get canTry(): boolean {
    const { branch, challenge, estimate, isBranchFull } = this
    return Boolean(branch && !branch.line && !estimate && !isBranchFull && (!challenge || challenge.mode === 'free'))
  }

  /** Why no stone can be placed there. */
  refusalAt(column: number, row: number): GoMoveRejectionReason | undefined {
    return this.position?.board.checkMoveLegality(column, row, this.toPlay)
  }

  async open(): Promise<void> {
    const isCurrent = this.loads.begin()
    this.leaveAnalysis()
    this.load = 'loading'
    // The answer is wanted as soon as the game stands.
    void this.services.analyses?.findModes()
    try {
      const game = playThrough(await this.services.load())
      if (!isCurrent()) return
      runInAction(() => {
        if (game) this.show(game)
        else this.load = 'empty'
      })
    } catch (error) {
      if (!isCurrent()) return
      console.debug(`Review.load: ${error}`)
      runInAction(() => {
        this.load = faultOf(error)
      })
    }
  }

  go(to: number): void {
    if (this.mode !== 'browse') return
    this.hasMoved = true
    this.chosenNumber = undefined
    this.stand(to)
  }

  /** To the position in which a move of the game was a mistake. */
  goToKeyMove(moveNumber: number): void {
    this.hasMoved = true
    this.leaveTries()
    this.chosenNumber = moveNumber
    this.stand(moveNumber - 1)
  }

  /** The key move after the one on the board, or before it. */
  neighbour(step: 1 | -1): number | undefined {
    const numbers = this.keyMoves.map(({ moveNumber }) => moveNumber).sort((a, b) => a - b)
    const from = this.chosenNumber ?? this.at
    return step > 0 ? numbers.find((number) => number > from) : numbers.findLast((number) => number < from)
  }

  setFilter(filter: ProblemMoveFilter): void {
    this.filter = filter
  }

  /** Free moves from the position on the board. */
  tryPlay(): void {
    if (this.mode !== 'browse' || !this.position) return
    this.branch = { positions: [this.position] }
  }

  /** The player looks for something better than a move of the game. */
  challengeAt(keyMove: ReviewKeyMove): void {
    if (this.mode !== 'browse' || !keyMove.candidates.length) return
    this.goToKeyMove(keyMove.moveNumber)
    this.branch = { positions: [this.position!] }
    this.challenge = new SecondTry({ ...keyMove, candidates: betterLines(keyMove) })
  }

  play(column: number, row: number): void {
    const point = { column, row }
    if (!this.put(point)) return
    this.tell('stoneFirm', 'light')
    this.answerTry(point)
  }

  pass(): void {
    if (this.put(undefined)) this.answerTry(undefined)
  }

  chooseSide(side: StoneColor): void {
    if (this.branch && !this.branch.line && !this.challenge) this.branch = { ...this.branch, side }
  }

  undo(): void {
    const { branch } = this
    if (!branch || branch.positions.length < 2) return
    this.branch = { ...branch, positions: branch.positions.slice(0, -1), side: undefined }
    if (branch.positions.length === 2) this.challenge?.again()
  }

  reset(): void {
    const { branch } = this
    if (!branch) return
    this.branch = { ...branch, positions: branch.positions.slice(0, 1), side: undefined }
    this.challenge?.again()
  }

  /** Of the two moves, the player takes this for the better one, and sees how it goes on. */
  chooseAnswer(isA: boolean): void {
    const { challenge } = this
    const [best] = challenge?.keyMove.candidates ?? []
    if (challenge?.mode !== 'choice' || !best) return
    challenge.choose(isA)
    this.branch = { positions: this.branch!.positions.slice(0, 1), line: best }
    this.step(1)
    this.playOut()
  }

  /** What would have followed the move that was found. */
  continueTry(): void {
    const { found } = this.challenge ?? {}
    if (!found || !this.branch) return
    this.branch = { positions: this.branch.positions.slice(0, 1), line: found }
    this.step(1)
    this.playOut()
  }

  /** How the game could have gone on from the position on the board, or in place of the mistake that led there. */
  showLine(line: Line): void {
    const { game, keyMove, position } = this
    if (this.estimate || !game || !position) return
    const isInstead = keyMove?.candidates.includes(line)
    const start = this.branch?.positions[0] ?? (isInstead ? game.positions[keyMove!.moveNumber - 1]! : position)
    this.challenge = undefined
    this.branch = { positions: [start], line }
    this.playOut()
  }

  /** So many moves of the line are on the board. */
  step(played: number): void {
    const { branch } = this
    if (!branch?.line) return
    const points = branch.line.points.slice(0, clamp(played, 0, branch.line.points.length))
    this.branch = { ...branch, positions: branch.positions[0]!.along(points.map((point) => ({ point }))) }
  }

  stepTo(played: number): void {
    this.pause()
    this.step(played)
  }

  togglePlaying(): void {
    if (this.isPlaying) this.pause()
    else this.playOut()
  }

  /** Back to the game. */
  leave(): void {
    this.pause()
    this.branch = undefined
    this.challenge = undefined
  }

  /** The position of the second try can be kept, to be met again. */
  get canKeep(): boolean {
    const { services, challenge } = this
    return challenge !== undefined && services.keeper?.takes(challenge.keyMove) === true
  }

  get isKept(): boolean {
    return this.challenge !== undefined && this.kept.has(this.challenge.keyMove.moveNumber)
  }

  /** Answers who has it now. */
  async keep(texts: AppLocalizations): Promise<MistakeKeeper | undefined> {
    const { game, analysis, challenge, services } = this
    const { keeper } = services
    if (!game || !challenge || !keeper || this.isKept) return undefined
    const { keyMove: move } = challenge
    // A hasty look is not named as the source of a problem.
    const analysisId = analysis?.own?.by === 'review' ? analysis.analysisId : undefined
    const isKept = await this.keeping.run(() => keeper.keep({ game, move, texts, analysisId }))
    if (!isKept) return undefined
    runInAction(() => {
      this.kept = new Set([...this.kept, move.moveNumber])
    })
    return keeper
  }

  /** One step towards the game itself: from an estimate to what was tried, from there to the game. */
  stepOut(): void {
    if (this.estimate) this.closeEstimate()
    else this.leave()
  }

  /** Back to the game from wherever one is. */
  leaveTries(): void {
    this.closeEstimate()
    this.leave()
  }

  /** Whose the points are in the position on the board. */
  showEstimate(): void {
    const { game, position, services } = this
    if (!game || !position || this.estimate) return
    this.pause()
    // A line can be stepped through meanwhile.
    const state = () => stateOf(game, this.position!)
    this.estimate = new PositionEstimateController(services.estimator, services.lifecycle, state(), state)
    this.leaveEstimate = this.estimate.start()
  }

  closeEstimate(): void {
    this.leaveEstimate?.()
    this.leaveEstimate = undefined
    this.estimate = undefined
  }

  toggleSuggestions(): void {
    if (!this.wantsSuggestions && this.mode !== 'browse') return
    this.wantsSuggestions = !this.wantsSuggestions
    this.forgetSuggestions()
    if (this.wantsSuggestions) void this.suggest()
  }

  private async suggest(): Promise<void> {
    const { game, at, services, chosenNumber, keyMove, toPlay } = this
    if (!game) return
    const isCurrent = this.suggestions.begin()
    this.suggesting = 'running'
    // Positions that were passed by are not looked at when their turn comes.
    const table: Pick<EngineTable, 'ask'> = {
      ask: (game, question) => services.table.ask(game, async (engine) => (isCurrent() ? question(engine) : undefined)),
    }
    const lookCloser = async () => (await weighMoves(table, game.record, at, mostSuggested))?.moves
    const isKnown = chosenNumber !== undefined && keyMove?.candidates.length
    const lines = isKnown ? betterLines(keyMove!) : await lookCloser()
    if (!isCurrent()) return
    runInAction(() => {
      this.suggested = lines && bestLines(toPlay, lines).slice(0, mostSuggested)
      this.suggesting = lines ? 'no' : 'failed'
      this.wantsSuggestions = lines !== undefined
    })
  }

  private forgetSuggestions(): void {
    this.suggestions.cancel()
    this.suggested = undefined
    this.suggesting = 'no'
  }

  private show(game: ReviewedGame): void {
    const analysis = new GameAnalysis(game, this.services)
    this.game = game
    this.filter = { ...this.filter, side: game.viewer }
    this.hasMoved = this.firstMove !== undefined
    this.stand(this.firstMove ?? game.positions.length - 1)
    this.analysis = analysis
    this.load = 'ready'
    const stops = [analysis.start(), reaction(() => analysis.found, this.goWhereItTurned)]
    this.stopAnalysis = () => {
      for (const stop of stops) stop()
    }
  }

  private leaveAnalysis(): void {
    this.stopAnalysis?.()
    this.stopAnalysis = undefined
    this.analysis = undefined
  }

  /** Who has not gone anywhere yet sees first what there is to learn. */
  private goWhereItTurned(): void {
    const { found, hasMoved, turningPoint } = this
    if (!found || hasMoved || this.mode !== 'browse') return
    const [worst] = worstMistakes(this.keyMoves)
    const first = turningPoint ?? worst?.moveNumber
    if (first === undefined) return
    this.chosenNumber = first
    this.stand(first - 1)
  }

  private stand(to: number): void {
    this.at = clamp(to, 0, this.last)
    this.forgetSuggestions()
    if (this.wantsSuggestions) void this.suggest()
  }

  private put(point: { column: number; row: number } | undefined): boolean {
    const { canTry, branch, toPlay } = this
    const position = canTry && branch!.positions.at(-1)!.after({ color: toPlay, ...(point && { point }) })
    if (!position) return false
    this.branch = { positions: [...branch!.positions, position] }
    return true
  }

  private answerTry(point: { column: number; row: number } | undefined): void {
    const { challenge } = this
    const outcome = challenge?.answer(point)
    if (outcome === 'found') this.tell('streakPop', 'medium')
    if (outcome === 'repeated') this.tell('blunderAlert', 'heavy')
    if (challenge?.mode === 'choice') this.branch = { positions: this.branch!.positions.slice(0, 1) }
  }

  private tell(sound: SoundEffect, haptic: Haptic): void {
    void this.services.sounds.play(sound)
    this.services.haptics.play(haptic)
  }

  private playOut(): void {
    const { line, positions = [] } = this.branch ?? {}
    if (!line) return
    if (positions.length > line.points.length) this.step(0)
    this.isPlaying = true
    this.next.set(stepMs, this.playNext)
  }

  private playNext(): void {
    const { branch } = this
    if (!branch?.line || !this.isPlaying) return
    this.step(branch.positions.length)
    if (this.triedMoves < branch.line.points.length) this.next.set(stepMs, this.playNext)
    else this.pause()
  }

  private pause(): void {
    this.next.clear()
    this.isPlaying = false
  }
}

function stateOf({ record }: ReviewedGame, { moves, board, toPlay }: GamePosition): AuthoritativeGameState {
  const positionHash = positionDigest(record, toPlay, moves.length, board.copyCells())
  return { ...record, moves, positionHash, revision: record.sourceDigest }
}

function faultOf(error: unknown) {
  if (error instanceof SgfReplayException) return 'parseError'
  const isGone = error instanceof SayableError || apiErrorCode(error) === 'GAME_RECORD_NOT_FOUND'
  return isGone ? 'missing' : 'loadError'
}

const mostSuggested = 5
