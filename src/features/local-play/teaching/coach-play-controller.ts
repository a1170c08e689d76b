import { makeAutoObservable, reaction } from 'mobx'
import { inTime, pause } from '#core/alarm.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { Line } from '#core/engine/analysis.ts'
import { findDeadStones } from '#core/engine/estimate/score.ts'
import { KatagoUnavailableException } from '#core/engine/exceptions.ts'
import { waitsForWifi } from '#core/engine/offline-engines.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { OfflineWeightException } from '#core/engine/weights/failure.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, opponentOf } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { readOrNothing } from '#core/json.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import type { Lifecycle, LifecycleState } from '#core/platform/lifecycle.ts'
import { runtimePositionKey } from '#core/position-features/runtime-position.ts'
import { oneAtATime } from '#core/single-flight.ts'
import type { CoachRemarkEngine } from '#features/coach/feature-speech/remark-engine.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import { chooseByRules } from './choose-by-rules.ts'
import type { CoachGameService } from './coach-game-service.ts'
import { GameCoach } from './game-coach.ts'
import { HintSearch } from './hint-search.ts'
import { findHints } from './hints.ts'
import { aboutMove, pickRemark, recordRemark } from './remark-pacer.ts'
import { deliverEndReport, OvertakenRecord, type TeachingJournal } from './teaching-journal.ts'
import { gameOf, mostFeatureEvents, positionOf, type TeachingRecord, teachingPositionKey } from './teaching-record.ts'
import { withEndReport } from './teaching-report.ts'

/** What keeps a game from going on until the player tries again. */
export type CoachPlayFailure = 'engine' | 'wifi' | 'storage' | 'analysis'

export interface CoachPlayServices {
  readonly journal: Pick<TeachingJournal, 'commitTeachingRecord'>
  readonly service: CoachGameService
  readonly engine: EngineTable
  readonly speech: CoachSpeechController
  readonly remarks: CoachRemarkEngine
  readonly lifecycle: Pick<Lifecycle, 'listen'>
  /** The game has gone on in another window, and is to be opened as it stands there. */
  readonly openAnew: () => void
}

const mostUndos = 5
/** A reply that comes at once hides the player's own stone. */
const shortestReply = 600
/** Whoever waits no longer for a hint than this needn't be told. */
const shortWait = 800
/** For what the coach has to say in games; the game begins without it. */
const patienceForLines = 1000

/** One game against a coach. Every move is on the disk before the next one is made. */
export class CoachPlayController {
  record: TeachingRecord
  failure: CoachPlayFailure | undefined
  /** Why the coach moves by simple rules at the moment, in a game that may go on without an engine. */
  standIn: PlainTextId | undefined
  /** The game waits until the player goes on with it. */
  isPaused = true
  readonly game: LocalGame
  readonly coach: GameCoach
  readonly hint: HintSearch

  private hasOpened = false
  /** The game was interrupted by the player looking elsewhere. */
  private isLeft = false
  private readonly runs = new CurrentRun()
  /** Each start and each pause is another run; what an older one still waited for has no effect. */
  private isCurrent = this.runs.begin()
  /** The run in which something is going on. */
  private acting: (() => boolean) | undefined
  private readonly saveInTurn = oneAtATime()

  constructor(
    record: TeachingRecord,
    private readonly services: CoachPlayServices,
  ) {
    this.record = record
    this.game = gameOf(record)
    this.coach = new GameCoach(
      this.game,
      services.speech,
      services.remarks,
      () => this.record,
      () => this.claimRemark(),
      services.engine,
    )
    this.hint = new HintSearch(() => services.engine.interrupt())
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    const { speech, remarks, lifecycle } = this.services
    const ends = [
      this.coach.start(),
      remarks.start(),
      lifecycle.listen(this.follow),
      reaction(() => speech.coach, this.adoptCoach, { fireImmediately: true }),
    ]
    void this.begin()
    return () => {
      this.pause()
      for (const end of ends) end()
      void this.services.engine.close()
    }
  }

  get busy(): boolean {
    return this.acting !== undefined && this.acting === this.isCurrent
  }

  get canPlayerMove(): boolean {
    const { toPlay, isFinished } = this.game
    return !this.busy && !this.failure && !this.isPaused && !isFinished && toPlay === this.record.playerColor
  }

  get hintsEnabled(): boolean {
    return !this.record.sessionKey || this.record.hintMode !== 'NONE'
  }

  get canUndo(): boolean {
    const { undos, playerColor } = this.record
    return this.canPlayerMove && undos < mostUndos && this.game.moves.at(-2)?.color === playerColor
  }

  async startOrResume() {
    if (this.busy) return
    this.isCurrent = this.runs.begin()
    this.isLeft = false
    this.failure = undefined
    await this.act(async (isCurrent) => {
      if (!(await this.saveRecord()) || !isCurrent()) return
      const isReady = !this.needsEngine || (await this.services.engine.prepare())
      await this.services.speech.ready
      if (!isCurrent()) return
      if (!isReady && !this.record.playsWithoutEngine) return this.fail('engine', 'engine_unavailable')
      this.open()
      if (this.isCoachsTurn) await this.engineReply(isCurrent)
    })
  }

  playStone(column: number, row: number) {
    return this.playerMove(() => this.game.play({ column, row }))
  }

  /** Before the pass that ends the game the engine looks at what is dead, so that nobody has to take it off first. */
  async playPass() {
    if (!this.canPlayerMove) return
    const { isCurrent } = this
    let dead: readonly BoardPoint[] = []
    if (this.game.isNextPassLast) {
      await this.act(async () => {
        dead = await this.findDeadStones()
      })
    }
    if (!isCurrent()) return
    await this.playerMove(() => {
      this.game.pass(dead)
      return true
    })
  }

  async resign() {
    if (!this.canPlayerMove) return
    this.game.resign(this.record.playerColor)
    this.interruptCoach()
    this.change({ revision: this.record.revision + 1 })
    await this.act(async (isCurrent) => {
      if ((await this.saveRecord()) && isCurrent()) this.finish()
    })
  }

  async undoLastMove() {
    if (!this.canUndo || !this.game.takeBack(2)) return
    this.interruptCoach()
    this.change({ undos: this.record.undos + 1, revision: this.record.revision + 1 })
    await this.act(async (isCurrent) => {
      if ((await this.saveRecord()) && isCurrent()) this.coach.say('retry', 'undo_done')
    })
  }

  async setReminders(reminders: boolean) {
    if (this.busy) return
    this.coach.interrupt()
    this.change({ reminders })
    await this.act(this.saveRecord)
  }

  /** Stops everything; `startOrResume` goes on from here. */
  pause() {
    this.interruptCoach()
    this.isCurrent = this.runs.begin()
    this.isPaused = true
  }

  pauseByPlayer() {
    this.pause()
    this.coach.say('gameStarted', 'paused')
  }

  /** Has the coach look for good moves, which are shown when the player asks once more. */
  async prepareHint() {
    if (!this.canPlayerMove || !this.hintsEnabled || this.hint.stage !== 'none') return
    this.coach.silence()
    await this.act(async (isCurrent) => {
      if (!this.record.sessionKey || (await this.checkHintQuota(isCurrent))) await this.lookForHint(isCurrent)
    })
  }

  async revealHint() {
    if (!this.canPlayerMove || this.hint.stage !== 'ready') return
    const { hints, hintPositions, hintedPositions } = this.record
    this.change({
      hints: hints + 1,
      hintPositions: [...new Set([...hintPositions, this.positionKey])],
      hintedPositions: [...new Set([...hintedPositions, ...this.hint.found.map(this.keyAfter)])],
    })
    await this.act(async (isCurrent) => {
      const isSaved = await this.saveRecord()
      if (isSaved && isCurrent()) return this.showHint()
      this.change({ hints, hintedPositions })
      // What was not shown is not to be told of the game either.
      if (isSaved) await this.saveRecord()
    })
  }

  private get isCoachsTurn(): boolean {
    return !this.game.isFinished && this.game.toPlay !== this.record.playerColor
  }

  private get needsEngine(): boolean {
    return this.isCoachsTurn || (!this.hasOpened && !this.game.isFinished)
  }

  private async begin() {
    const { isCurrent } = this
    await inTime(patienceForLines, this.services.speech.choice.checkCoachAgainstCatalogue())
    if (isCurrent()) await this.startOrResume()
  }

  private follow(state: LifecycleState) {
    if (state === 'resumed') {
      if (this.isLeft) void this.startOrResume()
      return
    }
    this.isLeft = this.busy || !this.isPaused
    this.pause()
  }

  /** Another coach has taken over. */
  private adoptCoach(coach: string) {
    if (coach !== this.record.coach) this.change({ coach })
  }

  private get positionKey(): string {
    return teachingPositionKey(this.game.settings, this.game.moves)
  }

  private keyAfter({ points: [point] }: Line): string {
    const { settings, moves, toPlay } = this.game
    return teachingPositionKey(settings, [...moves, { color: toPlay, point }])
  }

  /** Does one thing at a time; whatever fails in it pauses the game. Then the coach may remark on the board. */
  private async act(work: (isCurrent: () => boolean) => Promise<unknown>) {
    const { isCurrent } = this
    this.acting = isCurrent
    try {
      await work(isCurrent)
    } catch {
      if (isCurrent()) this.fail('engine', 'engine_unavailable')
    } finally {
      this.rest(isCurrent)
    }
    if (isCurrent()) await this.remark()
  }

  private rest(run: () => boolean) {
    if (this.acting === run) this.acting = undefined
  }

  private fail(failure: CoachPlayFailure, line: string) {
    this.failure = failure === 'engine' && waitsForWifi(this.services.engine.failure) ? 'wifi' : failure
    this.isPaused = true
    this.coach.say(failure === 'analysis' ? 'hintRequested' : 'retry', line)
  }

  private change(changes: Partial<TeachingRecord>) {
    this.record = { ...this.record, ...changes }
  }

  /** The board has changed, or is about to: nothing that was said or shown of it holds. */
  private interruptCoach() {
    this.services.engine.abandon()
    this.coach.interrupt()
    this.hint.clear()
  }

  private open() {
    this.isPaused = false
    const isNew = !this.hasOpened && this.game.moves.length === 0 && this.game.settings.handicap === 0
    this.hasOpened = true
    if (!this.game.isFinished) this.coach.say('gameStarted', isNew ? `start_${this.record.playerColor}` : 'resumed')
  }

  private async playerMove(play: () => boolean) {
    const before = this.game.board
    if (!this.canPlayerMove || !play()) return
    this.interruptCoach()
    this.countMove('userMove')
    this.coach.seeUserMove(before)
    await this.act(async (isCurrent) => {
      if (!(await this.saveRecord()) || !isCurrent()) return
      if (this.game.isFinished) this.finish()
      else await this.engineReply(isCurrent)
    })
  }

  private async engineReply(isCurrent: () => boolean) {
    const { game, record } = this
    const [choice] = await Promise.all([
      this.services.engine.ask(game.record, (engine) => engine.chooseMove(game.toPlay, engine.visits)),
      pause(shortestReply),
    ])
    if (!isCurrent()) return
    if (!choice && !record.playsWithoutEngine) throw new Error('Offline AI engine is unavailable')
    this.tellWhoPlays(choice !== undefined)
    const point = choice ? choice.point : chooseByRules(game.board, game.toPlay, record.level)
    const endsGame = !point && game.isNextPassLast
    const dead = endsGame ? await this.findDeadStones() : []
    if (!isCurrent()) return
    this.applyReply(point, choice?.resign, dead)
    if (!(await this.saveRecord()) || !isCurrent()) return
    if (game.isFinished) this.finish()
    else if (game.moves.length > 1) this.coach.seeReply(game.lastMove?.point)
  }

  private tellWhoPlays(isEngine: boolean) {
    const { failure } = this.services.engine
    const lacksWeights =
      failure instanceof KatagoUnavailableException && failure.cause instanceof OfflineWeightException
    const reason = lacksWeights ? 'gameResourcesArentDownloadedYetUsing' : 'offlineEngineUnavailableUsingASimple'
    this.standIn = isEngine ? undefined : reason
  }

  private applyReply(point: BoardPoint | undefined, resigns: boolean | undefined, dead: readonly BoardPoint[]) {
    const { game } = this
    // Who begins has just said so.
    if (game.moves.length > 0) this.coach.silence()
    if (resigns) {
      game.resign(opponentOf(this.record.playerColor))
      this.change({ revision: this.record.revision + 1 })
      return
    }
    if (!point) game.pass(dead)
    else if (!game.play(point)) throw new Error('AI move was not accepted')
    this.countMove('aiMove')
  }

  /** Without an engine all stones are alive. */
  private async findDeadStones(): Promise<readonly BoardPoint[]> {
    const { record, toPlay, board } = this.game
    const found = await this.services.engine.ask(record, (engine) => engine.ownership(toPlay))
    return found ? findDeadStones(board, found.values).map(({ column, row }) => ({ column, row })) : []
  }

  private countMove(event: 'userMove' | 'aiMove') {
    const { revision, sequence, undos, featureEvents } = this.record
    const counted = { revision: revision + 1, sequence: sequence + 1 }
    const positionKey = readOrNothing(() => runtimePositionKey(positionOf(this.game)))
    const entry = { event, ...counted, branch: undos, positionKey, moveNumber: this.game.moves.length }
    this.change({ ...counted, featureEvents: [...featureEvents, entry].slice(-mostFeatureEvents) })
  }

  private finish() {
    const { moves, resignedBy } = this.game
    const hasGivenUp = moves.length > 10 && resignedBy
    const winner = resignedBy === this.record.playerColor ? 'finish_user_resign' : 'finish_user_win'
    // Without a move there is nothing to look back on.
    if (moves.length > 0) this.coach.say('gameCompleted', hasGivenUp ? winner : 'finish_neutral')
    void this.deliverEnd()
  }

  private async deliverEnd() {
    const { journal, service } = this.services
    if (await deliverEndReport(this.record, journal, service)) this.change({ endDelivered: true })
  }

  /** Puts the game as it stands on the disk. */
  private async saveRecord(): Promise<boolean> {
    const { isCurrent } = this
    const { moves, resignedBy, deadStones } = this.game
    const played = moves.map(({ color, point }) => ({ color, point }))
    const record = withEndReport({ ...this.record, moves: played, resignedBy, deadStones }, this.game)
    this.record = record
    try {
      await this.saveInTurn(() => this.services.journal.commitTeachingRecord(record))
      return true
    } catch (error) {
      if (!isCurrent()) return false
      if (error instanceof OvertakenRecord) this.services.openAnew()
      else this.fail('storage', 'save_failed')
      return false
    }
  }

  /** Asking again in the same position counts once, also after the app was closed in between. */
  private async checkHintQuota(isCurrent: () => boolean): Promise<boolean> {
    const { positionKey } = this
    if (!this.record.pendingHintId || this.record.pendingHintPosition !== positionKey) {
      this.change({ pendingHintId: ulid(), pendingHintPosition: positionKey })
      if (!(await this.saveRecord())) return false
    }
    const { id, pendingHintId } = this.record
    const asked = this.services.service.grantHint(id, pendingHintId!, this.game.moves.length)
    const answer = await asked.catch(() => undefined)
    if (!isCurrent()) return false
    if (answer) this.change({ hintMode: answer.hintQuota.mode })
    if (!answer?.granted) this.coach.say('hintRequested', answer ? 'hint_quota' : 'hint_unavailable')
    return answer?.granted === true
  }

  private async lookForHint(isCurrent: () => boolean) {
    const { game, record, services } = this
    const search = this.hint.run((signal) => findHints(services.engine, game, record.playerColor, signal))
    await inTime(shortWait, search)
    if (isCurrent() && this.hint.stage === 'running') this.coach.say('hintRequested', 'hint_pending')
    const outcome = await search
    if (!isCurrent()) return
    if (outcome === 'cancelled') this.coach.silence()
    else if (outcome === 'nothing') this.fail('analysis', 'hint_unavailable')
    else this.coach.pointAtGroups(this.hint.found)
  }

  private showHint() {
    this.coach.interrupt()
    this.hint.reveal()
    this.coach.say('hintRequested', this.hint.shown.some(({ points }) => !points[0]) ? 'hint_pass' : 'hint_choices')
  }

  /** There may be room for a remark no longer. */
  private async claimRemark(): Promise<boolean> {
    const { pacer, reminders } = this.record
    const moveNumber = this.game.moves.length
    if (!this.canPlayerMove || !reminders || !pickRemark(pacer, [aboutMove], moveNumber)) return false
    this.change({ pacer: recordRemark(pacer, aboutMove, moveNumber) })
    return this.saveRecord()
  }

  private async remark() {
    const changes = await this.coach.remark(this.canPlayerMove && this.record.reminders)
    if (!changes) return
    this.change(changes)
    await this.saveRecord()
  }
}
