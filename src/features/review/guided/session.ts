import { makeAutoObservable } from 'mobx'
import type { Line } from '#core/engine/analysis.ts'
import { isMistake, isSeen } from '#core/engine/judged-move.ts'
import { leadFor, pointsOfMistake } from '#core/engine/review-formulas.ts'
import { type GamePosition, positionsOf } from '#core/go/game-position.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { type BoardPoint, isSamePlace, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import type { CoachRemarkEngine } from '#features/coach/feature-speech/remark-engine.ts'
import type { FeatureExposure, FeatureIntent } from '#features/coach/feature-speech/speech-context.ts'
import { CoachSpeechCoordinator } from '#features/coach/speech/coordinator.ts'
import type { ReviewStep, SeenPosition } from '#features/coach/speech/remark.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { CoachEvent } from '#features/coach/speech/vocabulary.ts'
import { rankTexts } from '../rank-texts.ts'
import { stillTrue } from './key-points.ts'
import { type GuidedGame, mistakesToStopAt, planReview, type ReviewStop, withAnswer } from './plan.ts'

export type ReviewCoachPhase =
  'idle' | 'opening' | 'explaining' | 'challenging' | 'judged' | 'solution' | 'takeaway' | 'paused' | 'summary'

/** What has become of a move that the player tried. */
export type Verdict = 'correct' | 'miss' | 'worse' | 'uncovered'

/** How far a review has come, so that it can be taken up again. */
export interface ReviewProgress {
  readonly side: StoneColor
  /** The moves at which it stops. Another analysis may have found others: then it begins anew. */
  readonly moves: readonly number[]
  readonly index: number
  /** Stops where the player has been, where they have found a right move, and where one was shown before they did. */
  readonly reached: readonly number[]
  readonly answered: readonly number[]
  readonly shown: readonly number[]
}

interface ReviewSessionServices {
  readonly speech: CoachSpeechController
  readonly remarks: CoachRemarkEngine
  readonly keep: (progress: ReviewProgress | undefined) => void
  readonly complete: (session: GuidedReviewSession) => void
}

/** A game that was lost or won before lets a bad move cost nothing. */
const lossWorthTelling = (loss: number) => (loss >= 0.03 ? (100 * loss).toFixed(1) : undefined)

const mostAttempts = 2

/** Where the player has left the guidance. */
interface Left {
  readonly phase: ReviewCoachPhase
  readonly line: readonly GamePosition[]
  readonly step: number
}

/** A coach goes through a game with the player: look here, try, this is what happens, remember that. */
export class GuidedReviewSession {
  readonly id = ulid()
  phase: ReviewCoachPhase = 'idle'
  side: StoneColor | undefined
  stops: readonly ReviewStop[] = []
  /** Which stop it is at; -1 before the first. */
  index = -1
  verdict: Verdict | undefined
  /** What lies on the board: the positions that one can step through, and the one that is shown. */
  line: readonly GamePosition[]
  step: number
  reached: readonly number[] = []
  answered: readonly number[] = []
  shown: readonly number[] = []
  /** The player has asked where to look. */
  isHinted = false

  private attempts = 0
  private left: Left | undefined
  private count = 0
  private isReported = false
  private readonly positions: readonly GamePosition[]
  private readonly coordinator: CoachSpeechCoordinator

  constructor(
    readonly game: GuidedGame,
    private readonly services: ReviewSessionServices,
    progress?: ReviewProgress,
  ) {
    this.coordinator = new CoachSpeechCoordinator(services.speech, services.remarks)
    this.positions = positionsOf(game.record)
    this.line = this.positions
    this.step = this.positions.length - 1
    const mistakes = mistakesToStopAt(game.moves, this.positions, game.side)
    const [first] = mistakes
    // Nobody has to choose where one side alone has made mistakes.
    const isOneSided = first && mistakes.every(({ color }) => color === first.color)
    this.side = isOneSided ? first.color : (game.side ?? progress?.side)
    if (this.side) this.stops = planReview(game, this.side)
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
    if (progress && `${progress.moves}` === `${this.moves}` && progress.index < this.stops.length)
      this.restore(progress)
  }

  start() {
    const ends = [this.coordinator.start(), this.services.remarks.start()]
    if (this.phase === 'idle') this.begin()
    return () => {
      this.pause()
      for (const end of ends) end()
    }
  }

  get stop(): ReviewStop | undefined {
    return this.stops[this.index]
  }

  get position(): GamePosition {
    return this.line[this.step]!
  }

  /** Where the player has found the move without having seen it. */
  get solved(): readonly number[] {
    return this.answered.filter((index) => !this.shown.includes(index))
  }

  private get moves(): readonly number[] {
    return this.stops.map(({ move }) => move.moveNumber)
  }

  get isLastStop(): boolean {
    return this.index === this.stops.length - 1
  }

  private get canTryAgain(): boolean {
    return this.verdict !== 'correct' && this.attempts < mostAttempts
  }

  /** Names what there is to do, as the texts do. */
  get instruction(): string {
    if (!this.side) return 'chooseSide'
    if (!this.stops.length) return 'empty'
    switch (this.phase) {
      case 'idle':
      case 'opening':
        return 'ready'
      case 'explaining':
        return this.stop?.best ? 'observe' : 'explainOnly'
      case 'challenging':
        return 'challenge'
      case 'judged':
        return this.verdict === 'correct' || this.canTryAgain ? this.verdict! : 'noTryLeft'
      default:
        return this.phase
    }
  }

  /** The one thing to do next. */
  get primary(): string | undefined {
    if (!this.stops.length) return undefined
    switch (this.phase) {
      case 'opening':
        return 'start'
      case 'explaining':
        return this.stop?.best ? 'tryMove' : 'takeaway'
      case 'judged':
        return this.verdict === 'correct' ? 'takeaway' : this.canTryAgain ? 'retry' : 'solution'
      case 'solution':
        return 'takeaway'
      case 'takeaway':
        return this.isLastStop ? 'finish' : 'next'
      case 'paused':
        return 'resume'
      default:
        return undefined
    }
  }

  get canShowSolution(): boolean {
    return this.stop?.best !== undefined && ['explaining', 'challenging', 'judged'].includes(this.phase)
  }

  /** The player knows the better move. */
  get canRecap(): boolean {
    const { phase, index, answered, shown } = this
    return (
      ['explaining', 'challenging', 'judged', 'solution'].includes(phase) && [...answered, ...shown].includes(index)
    )
  }

  chooseSide(side: StoneColor) {
    this.side = side
    this.stops = planReview(this.game, side)
    this.begin()
  }

  /** Does what `primary` names. */
  advance() {
    switch (this.phase) {
      case 'idle':
        return this.begin()
      case 'paused':
        return this.resume()
      case 'explaining':
        return this.stop?.best ? this.challenge() : this.recap()
      case 'judged':
        if (this.verdict === 'correct') return this.recap()
        return this.canTryAgain ? this.challenge() : this.reveal()
      case 'solution':
        return this.recap()
      case 'opening':
      case 'takeaway':
        return this.goTo(this.index + 1)
    }
  }

  /** Looks at one of the stops, whatever came before. */
  goTo(index: number) {
    this.index = index
    this.attempts = 0
    this.verdict = undefined
    if (!this.stop) return this.finish()
    this.reached = [...new Set([...this.reached, index])]
    this.explain()
    this.keepProgress()
  }

  /** Nobody has to say first that they want to try a move. */
  get takesMoves(): boolean {
    return ['challenging', 'paused'].includes(this.phase) || this.primary === 'tryMove'
  }

  /** The player puts a stone: an answer, or while the guidance is paused anything they like. */
  play(point: BoardPoint) {
    const next = this.position.after({ point })
    if (!next || !this.takesMoves) return
    this.line = [...this.line.slice(0, this.step + 1), next]
    this.step++
    if (this.phase !== 'paused') this.judge(point)
  }

  stepTo(step: number) {
    this.step = step
  }

  hint() {
    if (this.phase !== 'challenging') return
    this.isHinted = true
    this.say('hintRequested', this.seen('challenging', 'hint', 'visible'), this.stop!.near.length ? 'hint' : 'openHint')
  }

  /** Plays out what would have been better. */
  reveal() {
    const { stop } = this
    if (!stop || !this.canShowSolution) return
    if (!this.answered.includes(this.index)) this.shown = [...new Set([...this.shown, this.index])]
    this.playOut(stop)
    this.keepProgress()
  }

  /** What to remember of this stop. */
  recap() {
    const { stop } = this
    if (!stop) return
    this.show('takeaway', [stop.position])
    this.introduce('takeaway')
  }

  /** The player looks around alone, and can come back. */
  pause() {
    if (['idle', 'paused', 'summary'].includes(this.phase)) return
    const { phase, line, step } = this
    this.left = { phase, line, step }
    this.phase = 'paused'
    this.coordinator.cancelSpeech()
    const { move } = this.stop ?? {}
    this.line = this.positions
    this.step = move ? move.moveNumber - 1 : this.positions.length - 1
  }

  restart() {
    this.index = -1
    this.reached = []
    this.answered = []
    this.shown = []
    this.begin()
    this.services.keep(undefined)
  }

  private begin() {
    if (!this.stops.length) return
    this.index = -1
    this.show('opening', this.positions, this.positions.length - 1)
    this.say('reviewStarted')
  }

  private explain() {
    this.show('explaining', [this.stop!.position])
    if (this.stop!.best) this.say('keyMoveSelected', this.seen('explaining', 'observe', 'visible'))
    else this.introduce('explainOnly')
  }

  private challenge() {
    this.verdict = undefined
    this.show('challenging', [this.stop!.position])
    this.introduce('challenge')
  }

  private judge(point: BoardPoint) {
    const { index, stop } = this
    const { move, good } = stop!
    const isAt = ({ points }: Line) => isSamePlace(points[0], point)
    this.attempts++
    this.isHinted = false
    this.coordinator.cancelSpeech()
    this.phase = 'judged'
    const considered = move.candidates.filter(isSeen).find(isAt)
    this.verdict = good.some(isAt)
      ? 'correct'
      : isSamePlace(move.point, point)
        ? 'miss'
        : considered
          ? 'worse'
          : 'uncovered'
    if (this.verdict === 'uncovered') return this.introduce('uncovered')
    const seen = this.seen('judged', 'explain', 'played')
    if (this.verdict === 'correct') {
      this.answered = [...new Set([...this.answered, index])]
      this.stops = this.stops.map((each) => (each === stop ? withAnswer(each, point, this.positions.length - 1) : each))
      this.keepProgress()
      return this.say('answerCorrect', seen)
    }
    const isBlunder = !considered || this.costOf(considered) >= pointsOfMistake(this.game.record.size)
    this.say('wrongMove', { ...seen, holds: async (claim) => claim !== 'praise' || !isBlunder })
  }

  /** What a move loses against the best one, in points. */
  private costOf({ scoreLeadBlack = 0 }: Line): number {
    const { move, best } = this.stop!
    return leadFor(move.color, (best!.scoreLeadBlack ?? 0) - scoreLeadBlack)
  }

  private playOut({ position, best }: ReviewStop) {
    this.show('solution', position.along(best!.points.map((point) => ({ point }))), 1)
    this.say('solutionRevealed', this.seen('solution', 'explain', 'revealed'))
  }

  /** Goes on where the player has left, with their answer on the board and the line as far as it was played out. */
  private resume() {
    const { left, verdict } = this
    if (!this.stop) return this.begin()
    if (!left || left.phase === 'explaining') return this.explain()
    const { phase, line, step } = left
    this.show(phase, line, step)
    if (phase === 'challenging') this.introduce('challenge')
    else if (phase === 'judged') this.introduce(verdict === 'worse' ? 'miss' : verdict!)
    else this.introduce(phase === 'solution' ? 'solution' : 'takeaway')
  }

  private finish() {
    this.show('summary', this.positions, this.positions.length - 1)
    this.say('reviewCompleted')
    this.services.keep(undefined)
    if (this.isReported) return
    this.isReported = true
    this.services.complete(this)
  }

  private restore({ index, reached, answered, shown }: ReviewProgress) {
    this.index = index
    this.reached = reached
    this.answered = answered
    this.shown = shown
    this.phase = 'explaining'
    this.pause()
  }

  private keepProgress() {
    const { side, moves, index, reached, answered, shown } = this
    this.services.keep({ side: side!, moves, index, reached, answered, shown })
  }

  private show(phase: ReviewCoachPhase, line: readonly GamePosition[], step = 0) {
    this.coordinator.cancelSpeech()
    this.isHinted = false
    this.phase = phase
    this.line = line
    this.step = Math.min(step, line.length - 1)
  }

  private introduce(step: ReviewStep) {
    this.say('segmentStarted', undefined, step)
  }

  private say(event: CoachEvent, seen?: SeenPosition, step?: ReviewStep) {
    const { stop, stops, index, attempts, side, game } = this
    const own = side && game.summary?.[side]
    const color = stop?.move.color ?? side
    this.coordinator.submitSpeechRequest({
      about: 'review',
      id: `review:${this.id}:${++this.count}`,
      event,
      evidenceSource: game.by === 'device' ? 'localEvaluation' : 'committedServerResult',
      step,
      seen,
      target: stop && `${stop.move.grade}.${stop.category?.toLowerCase() ?? 'general'}`,
      hasRetry: this.canTryAgain,
      keyPoints: this.keyPointsNow,
      topics: this.topicsNow,
      facts: {
        stopIndex: index + 1,
        stopCount: stops.length,
        moveNumber: stop?.move.moveNumber,
        winrateLossPct: stop && lossWorthTelling(stop.move.winrateLoss),
        scoreLoss: stop?.move.scoreLoss && Math.max(1, Math.round(stop.move.scoreLoss)),
        attempt: attempts,
        accuracyPct: own?.accuracy?.toFixed(1),
        blunderCount: game.moves.filter((move) => isMistake(move) && move.color === side).length,
      },
      names: { playerColor: color, perspective: color, estimatedRank: own?.rank && rankTexts[own.rank] },
    })
  }

  /** After a wrong try only what the board still shows. */
  private get keyPointsNow() {
    const { stop, phase, verdict, position } = this
    const tried = phase === 'judged' && verdict !== 'correct' && position.move?.point
    return stop?.missed && tried ? stillTrue(stop.keyPoints, stop.missed, tried) : stop?.keyPoints
  }

  /** Who has not found the move also hears how one learns. */
  private get topicsNow() {
    const { stop, index, answered } = this
    return stop?.best && !answered.includes(index) ? [...stop.topics, 'learning'] : stop?.topics
  }

  /** What the coach looks at: the position of the stop, or the move that was just made in it. */
  private seen(phase: string, intent: FeatureIntent, exposure: FeatureExposure): SeenPosition {
    const { index, side, phase: now, position } = this
    const { record } = this.game
    const { move, best } = this.stop!
    const candidate = exposure === 'visible' ? undefined : this.line[1]?.move
    const withoutCaptures = ({ color, point }: RecordMove) => (point ? { color, point } : { color })
    return {
      position: {
        ...record,
        moves: record.moves.slice(0, move.moveNumber - 1).map(withoutCaptures),
        candidate: candidate && withoutCaptures(candidate),
      },
      phase,
      intent,
      exposure,
      perspective: side ?? opponentOf(position.toPlay),
      near: exposure === 'visible' ? best?.points[0] : undefined,
      // One line for all stops: what was said at one of them is not said again at the next.
      branch: 'review',
      isStillRelevant: () => this.phase === now && this.index === index,
    }
  }
}
