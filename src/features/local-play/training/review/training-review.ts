import { makeAutoObservable, runInAction } from 'mobx'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import { digestOf } from '#core/digest.ts'
import { judgeGame, reviewClosely } from '#core/engine/judge-game.ts'
import { isMistake, type JudgedMove, suspectsAmong, worstMistakes } from '#core/engine/judged-move.ts'
import { classifyKeyMove, type KeyMoveDetail } from '#core/engine/key-move.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { positionsOf } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import type { GameRecheck } from '#features/review/analysis-result.ts'
import { follow, type GameAnalyses } from '#features/review/analysis-service.ts'
import { type GuidedGame, mistakesToStopAt } from '#features/review/guided/plan.ts'
import { type GameReviewSummary, summarizeGameReview } from '#features/review/summary.ts'
import { settleGrades, type TrainingAnalysis } from '../data/analysis.ts'
import { recordOf } from '../data/config.ts'
import { type MistakeItem, mergeMistakeItems } from '../data/mistake-book.ts'
import type { TrainingReviewInput } from '../data/training-game.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'
import { applyCloudAssessments, applyCloudKeyMoves } from './cloud-recheck.ts'
import { canBePractised, mistakeItemOf } from './keep-mistake.ts'

export type TrainingCloudStep = 'uploading' | 'checking' | 'running' | 'fellBack' | 'done'

/** What the review page is opened with: a game, and its review where there is one already. */
export interface ReviewLaunch {
  readonly input: TrainingReviewInput
  readonly analysis?: TrainingAnalysis
  readonly selectedMove?: number
}

export interface ReviewServices {
  readonly engine: EngineTable
  readonly store: Pick<TrainingStore, 'writeLatestReview' | 'changeMistakes' | 'readPreferences'>
  readonly analyses: Pick<GameAnalyses, 'canRecheck' | 'findRecheck' | 'fetchRecheck' | 'requestRecheck'>
  /** Gives the game to the server, and answers with its id there. */
  readonly upload: (input: TrainingReviewInput) => Promise<string>
}

/** So many of the player's worst moves are looked at again… */
const closerLooks = 8
/** …and it takes about so long at most. */
const recheckMs = 30_000
/** Ten minutes for the server. */
const pauses = Array<number>(299).fill(2000)
const mostNewMistakes = 4

/** The review of a finished game against the engine. */
export class TrainingReviewController {
  phase: 'analyzing' | 'ready' | 'failed' = 'analyzing'
  /** So many moves have been looked at. */
  progress = 0
  /** The mistakes are looked at once more. */
  rechecking: { readonly done: number; readonly total: number } | undefined
  cloudStep: TrainingCloudStep | undefined
  /** In percent. */
  cloudProgress = 0
  analysis: TrainingAnalysis | undefined
  summary: GameReviewSummary | undefined
  details: ReadonlyMap<number, KeyMoveDetail> = new Map()
  newMistakes: readonly MistakeItem[] = []
  /** 0 is the start, n the position after move n. */
  selected: number
  readonly input: TrainingReviewInput
  readonly record: GameRecord
  /** The board after so many moves. */
  readonly positions: readonly BoardPosition[]

  /** The engine or the server still works on it. */
  isBusy = false

  /** What second tries at the mistakes have brought, by move number. */
  readonly bestRetryResults = new Map<number, number>()

  private readonly runs = new CurrentRun()
  /** Whether the player still waits for what is being found out. */
  private isCurrent = () => false
  private readonly fromDisk: boolean

  constructor(
    { input, analysis, selectedMove = 0 }: ReviewLaunch,
    private readonly services: ReviewServices,
  ) {
    this.input = input
    this.record = recordOf(input.config, input.moves)
    this.positions = positionsOf(this.record).map(({ board }) => board)
    this.selected = selectedMove
    this.fromDisk = analysis !== undefined
    if (analysis) this.finish(analysis)
    makeAutoObservable(
      this,
      { input: false, record: false, positions: false, bestRetryResults: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    if (this.phase !== 'ready') void this.run()
    return this.leave
  }

  /** For good. Who knows earlier than the page goes says so: the next page looks for what was left. */
  leave() {
    this.runs.cancel()
    // Who leaves while the mistakes are looked at again keeps what is known of them.
    if (this.isLookingCloser) this.keep()
    this.isBusy = false
    void this.services.engine.close()
  }

  /** The player sees the review, and the mistakes are looked at again. */
  get isLookingCloser(): boolean {
    return this.isBusy && this.phase === 'ready'
  }

  get moveCount(): number {
    return this.input.moves.length
  }

  get selectedMove(): JudgedMove | undefined {
    return this.analysis?.moves[this.selected - 1]
  }

  get ownMistakes(): readonly JudgedMove[] {
    return this.analysis?.moves.filter((move) => move.color === this.input.human && isMistake(move)) ?? []
  }

  /** The player's own move that lost the game, else the one that cost the most. */
  private get worstMove(): number | undefined {
    const own = worstMistakes(this.ownMistakes)
    const deciding = own.find(({ moveNumber }) => moveNumber === this.summary?.decidingMove)
    return (deciding ?? own[0])?.moveNumber
  }

  /** The game for a coach to lead through; nothing where there is nothing to stop at. */
  get guidedGame(): GuidedGame | undefined {
    const { record, analysis, input } = this
    const { moves = [] } = analysis ?? {}
    if (!mistakesToStopAt(moves, positionsOf(record), input.human).length) return undefined
    // Nobody else has this game.
    return { id: `device:${digestOf(JSON.stringify(record))}`, record, moves, side: input.human, by: 'device' }
  }

  select(position: number) {
    const selected = clamp(position, 0, this.moveCount)
    if (selected === this.selected) return
    this.selected = selected
    // Until the mistakes are kept, too, the game waits for its review.
    if (!this.isBusy) this.archive()
  }

  async run() {
    if (this.phase === 'ready') return
    const isCurrent = this.runs.begin()
    this.isCurrent = isCurrent
    this.phase = 'analyzing'
    this.progress = 0
    this.isBusy = true
    const judged = await judgeGame(this.services.engine, this.record, (move) =>
      runInAction(() => {
        this.progress = move
      }),
    )
    if (judged && isCurrent()) await this.lookCloser({ ...judged, settled: false })
    if (!isCurrent()) return
    await this.services.engine.close()
    runInAction(() => {
      this.isBusy = false
      if (!judged) this.phase = 'failed'
    })
  }

  /** The player sees the review while the mistakes are looked at again. */
  private async lookCloser(analysis: TrainingAnalysis) {
    this.finish(analysis)
    // Nobody has gone anywhere yet: where the game turned is what there is to see.
    const opened = this.selected ? undefined : this.goToWorst()
    const result = await this.runCloudRecheck()
    if (!this.isCurrent()) return
    if (result) this.finish(applyCloudAssessments(analysis, result, this.input.config.boardSize), result)
    else this.finish(await this.recheck(analysis))
    const { selected, selectedMove } = this
    if (selected === opened && selectedMove && !isMistake(selectedMove)) this.goToWorst()
    if (this.isCurrent()) this.keep()
  }

  private goToWorst(): number {
    this.selected = this.worstMove ?? 0
    return this.selected
  }

  /** Shows what is known by now. */
  private finish(found: TrainingAnalysis, cloud?: GameRecheck) {
    const { config, human, moves, end, copiedMoves } = this.input
    const analysis = settleGrades(found, config.boardSize, copiedMoves)
    const details = new Map<number, KeyMoveDetail>()
    for (const move of analysis.moves) {
      const before = move.moveNumber - 1
      if (!move.candidates.length || !isMistake(move)) continue
      const situation = {
        board: this.positions[before]!,
        earlier: this.positions[before - 1],
        lastPoint: moves[before - 1]?.point,
      }
      details.set(move.moveNumber, classifyKeyMove(move, situation))
    }
    if (cloud) for (const [number, detail] of applyCloudKeyMoves(analysis, cloud)) details.set(number, detail)
    this.analysis = analysis
    this.details = details
    this.summary = summarizeGameReview(analysis, this.record, end.winner)
    this.newMistakes = worstMistakes(analysis.moves, human)
      .filter(canBePractised)
      .slice(0, mostNewMistakes)
      .sort((a, b) => a.moveNumber - b.moveNumber)
      .map((move) => mistakeItemOf(this.record, move))
    this.phase = 'ready'
  }

  /** Looks at the player's mistakes again, more closely and not for too long. */
  private async recheck(analysis: TrainingAnalysis): Promise<TrainingAnalysis> {
    const { config, human } = this.input
    const found = suspectsAmong(config.boardSize, this.analysis!.moves, human).slice(0, closerLooks)
    const moves = [...analysis.moves]
    const started = Date.now()
    for (const [done, { moveNumber }] of found.entries()) {
      const spent = Date.now() - started
      if (!this.isCurrent() || (done > 0 && spent + spent / done > recheckMs)) break
      runInAction(() => {
        this.rechecking = { done, total: found.length }
      })
      const judged = await reviewClosely(this.services.engine, this.record, moveNumber, this.isCurrent)
      if (!judged) return this.endRecheck(analysis)
      moves[moveNumber - 1] = judged
    }
    return this.endRecheck({ ...analysis, moves, settled: true })
  }

  private endRecheck(analysis: TrainingAnalysis): TrainingAnalysis {
    this.rechecking = undefined
    return analysis
  }

  /** The server's result, if the player allows it to look and it can. */
  private async runCloudRecheck(): Promise<GameRecheck | undefined> {
    const { analyses, store, upload } = this.services
    const { copiedMoves } = this.input
    if (copiedMoves > 0 || this.moveCount === 0) return undefined
    try {
      const { cloudConsent } = await store.readPreferences()
      if (!cloudConsent || !(await analyses.canRecheck(this.moveCount))) return undefined
    } catch (error) {
      logFailure('Training.cloud ready')(error)
      return undefined
    }
    // It may take minutes: others on the device can have the engine meanwhile.
    await this.services.engine.close()
    let result: GameRecheck | undefined
    try {
      this.goTo('uploading')
      const recordId = await upload(this.input)
      this.goTo('checking')
      result = (await analyses.findRecheck(recordId))?.result ?? (await this.waitForCloud(recordId))
    } catch (error) {
      logFailure('Training.cloud')(error)
    }
    this.goTo(result ? 'done' : 'fellBack')
    return result
  }

  private async waitForCloud(recordId: string): Promise<GameRecheck | undefined> {
    const { analyses } = this.services
    const { id } = await analyses.requestRecheck(recordId)
    this.goTo('running')
    const patience = { isWanted: this.isCurrent, pauses }
    for await (const { status, progress, result } of follow(() => analyses.fetchRecheck(id), patience)) {
      runInAction(() => {
        this.cloudProgress = progress
      })
      if (status === 'succeeded' || status === 'failed') return result
    }
    return undefined
  }

  private goTo(step: TrainingCloudStep) {
    if (this.isCurrent()) this.cloudStep = step
  }

  private keep() {
    this.archive()
    this.mergeNewMistakes()
  }

  private archive() {
    const { input, analysis, selected: selectedMove } = this
    if (!analysis) return
    void this.services.store
      .writeLatestReview({ input, analysis, selectedMove, savedAt: new Date() })
      .catch(logFailure('Training.reviewArchive'))
  }

  private mergeNewMistakes() {
    const { newMistakes } = this
    if (!newMistakes.length || this.fromDisk) return
    void this.services.store
      .changeMistakes((book) => mergeMistakeItems(book, newMistakes))
      .catch(logFailure('Training.mistakes'))
  }
}
