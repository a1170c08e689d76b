import { makeAutoObservable } from 'mobx'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import type { CoachRemarkEngine } from '#features/coach/feature-speech/remark-engine.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import type { GameHappening, SeenPosition } from '#features/coach/speech/remark.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { CoachEvent } from '#features/coach/speech/vocabulary.ts'
import { chooseRemark } from './choose-remark.ts'
import {
  type BoardRemark,
  groupsToPointAt,
  remarkOnOpening,
  remarksOnEngineMove,
  remarksOnUserMove,
  remarksThatHold,
  sortRemarks,
} from './game-remarks.ts'
import { aboutMove, pickRemark } from './remark-pacer.ts'
import { positionOf, type TeachingRecord } from './teaching-record.ts'

/** What the coach says during one game, and the stones they point at. */
export class GameCoach {
  pointedStones: readonly BoardPoint[] = []

  /** What the last moves gave to speak of, once the coach has answered. */
  private remarks: readonly BoardRemark[] = []
  private isRemarkDue = false
  private lineCount = 0
  private readonly coordinator: CoachSpeechCoordinator

  constructor(
    private readonly game: LocalGame,
    private readonly speech: CoachSpeechController,
    engine: CoachRemarkEngine,
    private readonly recordNow: () => TeachingRecord,
    /** Asked right before the coach speaks of the last move. */
    private readonly claimRemark: () => Promise<boolean>,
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

  /** The player may still find the move alone: the coach only says where to look. */
  pointAtGroups() {
    const groups = groupsToPointAt(this.game, this.recordNow().playerColor, [])
    this.pointedStones = groups.flatMap(({ stones }) => stones)
    this.say('hintRequested', groups.length ? 'hint_observe' : 'hint_ready')
  }

  /** Speaks of the last moves, now or never. Answers what the game is to remember of it. */
  remark(isWelcome: boolean): Partial<TeachingRecord> | undefined {
    if (!this.isRemarkDue) return undefined
    const seen = remarksThatHold(this.game, this.remarks)
    this.isRemarkDue = false
    this.remarks = []
    if (!isWelcome) return undefined
    const remarks = sortRemarks([...seen, ...remarkOnOpening(this.game)])
    const chosen = chooseRemark(this.recordNow(), this.game, remarks, this.speech)
    if (!chosen) {
      this.speakOfMove()
      return undefined
    }
    const { stones, changes, line } = chosen
    this.pointedStones = stones
    if (line) this.submit(line)
    return changes
  }

  /** Why the last moves were good or bad, if there is room for another remark and something to say. */
  private speakOfMove() {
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
        claim: this.claimRemark,
      },
    )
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
