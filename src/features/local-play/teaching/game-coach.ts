import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { Line } from '#core/engine/analysis.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { CoachRemarkEngine } from '#features/coach/feature-speech/remark-engine.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import type { Claim, GameHappening, SeenPosition } from '#features/coach/speech/remark.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { CoachEvent } from '#features/coach/speech/vocabulary.ts'
import { chooseRemark } from './choose-remark.ts'
import {
  type BoardRemark,
  claims,
  groupsHelpedBy,
  remarkOnOpening,
  remarksOnEngineMove,
  remarksOnUserMove,
  remarksThatHold,
  sortRemarks,
} from './game-remarks.ts'
import { aboutMove, pickRemark } from './remark-pacer.ts'
import { opinions } from './second-opinion.ts'
import { positionOf, type TeachingRecord } from './teaching-record.ts'

/** What the coach says during one game, and the stones they point at. */
export class GameCoach {
  pointedStones: readonly BoardPoint[] = []

  /** What the last moves gave to speak of, once the coach has answered. */
  private remarks: readonly BoardRemark[] = []
  private isRemarkDue = false
  private lineCount = 0
  private readonly runs = new CurrentRun()
  private readonly coordinator: CoachSpeechCoordinator

  constructor(
    private readonly game: LocalGame,
    private readonly speech: CoachSpeechController,
    engine: CoachRemarkEngine,
    private readonly recordNow: () => TeachingRecord,
    /** Asked right before the coach speaks of the last move. */
    private readonly claimRemark: () => Promise<boolean>,
    private readonly table: Pick<EngineTable, 'ask'>,
  ) {
    this.coordinator = new CoachSpeechCoordinator(speech, engine)
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  start() {
    return this.coordinator.start()
  }

  say(event: CoachEvent, moment: string) {
    this.submit({ about: 'game', event, moment })
  }

  silence() {
    this.runs.cancel()
    this.coordinator.cancelSpeech()
  }

  /** Nothing holds any more that was said or shown of the board, or was still to be said. */
  interrupt() {
    this.silence()
    this.pointedStones = []
    this.remarks = []
    this.isRemarkDue = false
  }

  seeUserMove(before: BoardPosition) {
    this.remarks = remarksOnUserMove(this.game, before)
  }

  /** The coach's own; without a point it was a pass. */
  seeReply(point: BoardPoint | undefined) {
    if (!point) return this.say('aiMove', 'opponent_pass')
    this.isRemarkDue = true
    this.remarks = [...this.remarks, ...remarksOnEngineMove(this.game, point, this.recordNow().playerColor)]
  }

  /** The player may still find one of these moves alone: the coach only says where to look. */
  pointAtGroups(moves: readonly Line[]) {
    const groups = groupsHelpedBy(this.game, this.recordNow().playerColor, moves)
    this.pointedStones = groups.flatMap(({ stones }) => stones)
    this.say('hintRequested', groups.length ? 'hint_observe' : 'hint_ready')
  }

  /** Speaks of the last moves, now or never. Answers what the game is to remember of it. */
  async remark(isWelcome: boolean): Promise<Partial<TeachingRecord> | undefined> {
    if (!this.isRemarkDue) return undefined
    const seen = remarksThatHold(this.game, this.remarks)
    this.isRemarkDue = false
    this.remarks = []
    if (!isWelcome) return undefined
    const isCurrent = this.runs.begin()
    const choose = (remarks: readonly BoardRemark[]) => chooseRemark(this.recordNow(), this.game, remarks, this.speech)
    const remarks = sortRemarks([...seen, ...remarkOnOpening(this.game)])
    let chosen = choose(remarks)
    const claim = chosen?.line?.about === 'board' && claims[chosen.line.key]
    if (claim && !(await this.holds(claim, chosen!.stones))) chosen = choose(remarks.filter(({ key }) => !claims[key]))
    if (!isCurrent()) return undefined
    return runInAction(() => {
      if (!chosen) return this.speakOfMove()
      this.pointedStones = chosen.stones
      if (chosen.line) this.submit(chosen.line)
      return chosen.changes
    })
  }

  /** Why the last moves were good or bad, if there is room for another remark and something to say. */
  private speakOfMove(): undefined {
    const { pacer, playerColor, undos, revision } = this.recordNow()
    const { moves } = this.game
    if (!pickRemark(pacer, [aboutMove], moves.length)) return
    this.submit(
      { about: 'board', event: 'aiMove', key: aboutMove.key },
      {
        position: positionOf(this.game),
        phase: 'playing',
        intent: 'explain',
        exposure: 'played',
        perspective: playerColor,
        branch: `main.${undos}`,
        once: `${undos}:${moves.filter(({ color }) => color === playerColor).length}`,
        isStillRelevant: () => this.recordNow().revision === revision,
        holds: this.holds,
        claim: this.claimRemark,
      },
    )
  }

  private holds(claim: Claim, stones: readonly BoardPoint[]) {
    return opinions[claim](this.table, this.game, stones)
  }

  private submit(happening: GameHappening, seen?: SeenPosition) {
    const { id, revision } = this.recordNow()
    this.coordinator.submitSpeechRequest({
      ...happening,
      id: `coachplay:${id}:${revision}:${++this.lineCount}`,
      evidenceSource: 'localEvaluation',
      seen,
    })
  }
}
