import { makeAutoObservable } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import type { GoMoveRejectionReason } from '#core/go/board-position.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import { type BoardPoint, type StoneColor, samePoint } from '#core/go/stone.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import { type AnswerWalk, buildAnswerWalk, inOneMove } from '../content/answer-tree.ts'
import {
  type ContentText,
  type LessonContent,
  type LessonQuestion,
  type LessonSegment,
  textIn,
} from '../content/lesson.ts'

/** What the last answer was, for the words that belong to it. */
export type Feedback = 'right' | 'wrong' | 'tryAgain' | 'revealed'

/** How a question came to its end. */
export type StepQuality = 'independent' | 'assisted' | 'revealed'

export interface QuestionHost {
  readonly sounds: { play(effect: SoundEffect): unknown }
  /** Answered by the player, or shown to them. */
  closed(earned: boolean): void
  /** Each answer that counts as wrong. */
  mistaken(): void
  /** A right move, after which there is more to find. */
  accepted?(): void
  /** A line that was refuted is taken back, for nobody has done so. */
  restarted?(): void
  /** The player has done something. */
  acted(): void
}

/**
 * Where a question is asked. A lesson forgives a wrong move once, where a single one is asked for: the right point is shown
 * instead. An exercise takes no answer that the rules forbid, and after a mistake none until somebody begins anew.
 */
export type QuestionPlace = 'lesson' | 'puzzles' | 'exercise'

/** How long the opponent thinks. */
const replyPause = 450

/** So long one can see why a move fails; then the position stands there as it was. */
const refutationShown = 4000

/** The position of a step: its own board, or that of the lesson. */
export function boardOfStep({ boardSize, stones }: LessonContent, { board }: LessonSegment) {
  return {
    size: board?.size ?? boardSize,
    stones: board?.stones ?? stones,
  }
}

/**
 * A question of a lesson, answered on the board or with a choice. The opponent shows why a wrong move fails; after a
 * while, or with the next tap, the position is there again.
 */
export class LessonQuestionPlay {
  /** Answered, or shown: nothing can be changed any more. */
  isClosed = false
  /** It was the player who found it. */
  isEarned = false
  usedHint = false
  /** The answer was looked at before it was found. */
  wasRevealed = false
  wrongCount = 0
  /** There was a slip, maybe one that was forgiven. */
  hasErred = false
  feedback: Feedback | undefined
  /** Whether the last tap was right, and where it was. */
  tapped: (BoardPoint & { readonly isRight: boolean }) | undefined
  /** Points at a good move. */
  hint: BoardPoint | undefined
  choice: string | undefined
  isReplying = false

  /** How far the answer has come; undefined for a choice. */
  walk: AnswerWalk | undefined
  /** A stone that the lesson has no answer to: it lies there until the next tap. */
  private missed: GamePosition | undefined
  private isBranchCounted = false
  private readonly begin: AnswerWalk | undefined
  private readonly question: LessonQuestion
  private readonly hintText: ContentText
  private readonly isForgiving: boolean
  readonly isExercise: boolean
  private readonly alarm = new Alarm()

  /** Throws when the answer of the question is faulty. */
  constructor(
    lesson: LessonContent,
    segment: LessonSegment,
    private readonly host: QuestionHost,
    place: QuestionPlace = 'puzzles',
  ) {
    const { size, stones } = boardOfStep(lesson, segment)
    this.question = place === 'lesson' ? inOneMove(segment.question!, size) : segment.question!
    this.hintText = segment.hintText
    this.begin = buildAnswerWalk(size, stones, this.question)
    this.walk = this.begin
    this.isExercise = place === 'exercise'
    this.isForgiving = place === 'lesson' && !this.question.answerGraph && !this.question.answerSgf
    makeAutoObservable<this, 'question' | 'begin' | 'alarm' | 'host'>(
      this,
      { question: false, begin: false, alarm: false, host: false, isExercise: false },
      { autoBind: true, deep: false },
    )
  }

  get player(): StoneColor {
    return this.begin?.player ?? (this.question.playerColor === 'white' ? 'white' : 'black')
  }

  /** What lies on the board; undefined where nothing is played. */
  get position(): GamePosition | undefined {
    return this.missed ?? this.walk?.at
  }

  /** The way leads nowhere: the next tap begins anew. */
  get hasFailed(): boolean {
    return Boolean(this.walk?.isOver && !this.walk.isSolved)
  }

  /** Something can be taken back. */
  get hasBegun(): boolean {
    return this.position !== this.begin?.at || this.choice !== undefined || this.feedback !== undefined
  }

  /** Whose stone a tap places; null where the board takes none. */
  get toPlay(): StoneColor | null {
    const isAsked = this.begin || this.question.choices.some(({ point }) => point)
    return isAsked && !this.isClosed && !this.isReplying && !this.isWaiting ? this.player : null
  }

  /** It was answered wrongly, and begins anew when somebody asks for it. */
  get isWaiting(): boolean {
    return this.isExercise && (this.missed !== undefined || this.hasFailed)
  }

  /** Why a stone there is no answer at all. */
  refusalAt(column: number, row: number): GoMoveRejectionReason | undefined {
    const { board } = this.position ?? {}
    return this.isExercise ? board?.checkMoveLegality(column, row, this.player) : undefined
  }

  get canPass(): boolean {
    const pass = this.isClosed || this.isReplying ? undefined : this.walk?.find(undefined)
    return pass !== undefined && this.walk!.after(pass).isWrong === this.walk!.isWrong
  }

  get quality(): StepQuality {
    return this.wasRevealed ? 'revealed' : this.usedHint ? 'assisted' : 'independent'
  }

  /** Nothing more happens on its board. */
  leave(): void {
    this.alarm.clear()
  }

  // Answering

  tap(column: number, row: number): void {
    if (this.isClosed || this.isReplying || this.isWaiting) return
    if (this.refusalAt(column, row)) {
      this.host.sounds.play('wrong')
      return
    }
    const point = { column, row }
    const { choices } = this.question
    if (choices.length > 0) {
      const chosen = choices.find((choice) => choice.point && samePoint(choice.point, point))
      if (chosen) this.choose(chosen.id)
      return
    }
    if (!this.walk) return
    // A tap on one's own mistake only takes it back; where the opponent has answered may be the right point.
    const isOwn = this.hasFailed && this.position!.board.stoneAt(column, row) === this.player
    if (this.hasFailed) this.takeBack()
    if (!isOwn && !this.walk.at.board.stoneAt(column, row)) this.answer(point)
  }

  pass(): void {
    if (this.canPass) this.answer(undefined)
  }

  choose(id: string): void {
    const { choices, correctAnswer } = this.question
    const choice = choices.find((one) => one.id === id)
    if (!choice || this.isClosed) return
    this.host.acted()
    this.choice = id
    const isRight = choice.correct || (Boolean(correctAnswer) && [choice.id, choice.text.zh].includes(correctAnswer!))
    if (isRight) this.close('right')
    else this.countMistake()
  }

  private answer(point: BoardPoint | undefined) {
    this.host.acted()
    const walk = this.walk!
    this.missed = undefined
    this.tapped = undefined
    const known = walk.find(point)
    if (!known) {
      if (point) this.miss(point)
      return
    }
    this.hint = undefined
    this.feedback = undefined
    this.go(walk.after(known))
    if (this.walk!.isWrong && !this.isBranchCounted) {
      this.isBranchCounted = true
      this.countMistake()
    }
    if (!this.walk!.isWrong && !this.walk!.isOver) this.host.accepted?.()
    if (this.walk!.reply) this.awaitReply()
    else this.end(point)
  }

  private go(next: AnswerWalk) {
    this.walk = next
    this.host.sounds.play(next.at.move?.captured.length ? 'capture' : 'stonePlace')
  }

  private awaitReply() {
    this.isReplying = true
    this.alarm.set(replyPause, () => {
      this.isReplying = false
      this.go(this.walk!.after(this.walk!.reply!))
      if (this.walk!.reply) this.awaitReply()
      else if (this.walk!.isOver) this.end(undefined)
    })
  }

  private end(point: BoardPoint | undefined) {
    if (!this.walk!.isOver) return
    if (this.walk!.isSolved) {
      this.tapped = point && { ...point, isRight: true }
      this.close('right')
      return
    }
    this.feedback = 'wrong'
    this.alarm.set(refutationShown, () => {
      this.takeBack()
      this.host.restarted?.()
    })
  }

  /** The lesson has no answer to this move. Beside the line of an answer only the point is marked, else the stone lies there. */
  private miss(point: BoardPoint) {
    const isPlaced = this.isExercise || this.isForgiving
    this.missed = isPlaced ? this.walk!.at.after({ color: this.player, point }) : undefined
    this.tapped = { ...point, isRight: false }
    if (this.isForgiving && !this.hint) {
      this.hasErred = true
      this.feedback = 'tryAgain'
      this.host.sounds.play('stonePlace')
      this.pointAtAnswer()
    } else {
      this.countMistake()
      if (this.isForgiving) this.pointAtAnswer()
    }
  }

  private countMistake() {
    this.hasErred = true
    this.wrongCount += 1
    this.feedback = 'wrong'
    this.host.sounds.play('wrong')
    this.host.mistaken()
  }

  // Help

  /** Where there is something to show: choices may have no words for it. */
  get canHint(): boolean {
    if (this.isClosed || this.hint || this.walk?.isWrong) return false
    return Boolean(this.walk?.best?.point || (!this.usedHint && textIn(this.hintText, 'en')))
  }

  /** Points at a good move; a choice has only words for it. */
  showHint(): void {
    if (!this.canHint) return
    this.usedHint = true
    this.missed = undefined
    this.tapped = undefined
    this.feedback = undefined
    this.pointAtAnswer()
  }

  private pointAtAnswer() {
    this.hint = this.walk?.best?.point
  }

  /** Plays the answer to its end, or marks the right choice. */
  reveal(): void {
    if (this.isClosed) return
    this.alarm.clear()
    this.isReplying = false
    this.wasRevealed = true
    if (this.walk?.isWrong) this.walk = this.begin
    this.missed = undefined
    this.tapped = undefined
    this.hint = undefined
    for (let next = this.walk && (this.walk.reply ?? this.walk.best); next; ) {
      this.walk = this.walk!.after(next)
      next = this.walk.reply ?? this.walk.best
    }
    this.choice = this.question.choices.find(({ correct }) => correct)?.id ?? this.choice
    this.close('revealed')
  }

  /** Begins anew, as if nothing had been tried; what was counted stays. */
  retry(): void {
    this.takeBack()
    this.isClosed = false
    this.isEarned = false
    this.choice = undefined
    this.feedback = undefined
    this.hint = undefined
    this.tapped = undefined
  }

  private takeBack() {
    this.alarm.clear()
    this.isReplying = false
    this.isBranchCounted = false
    this.missed = undefined
    this.walk = this.begin
  }

  private close(feedback: Feedback) {
    this.isClosed = true
    this.isEarned = feedback === 'right'
    this.feedback = feedback
    this.hint = undefined
    this.host.closed(this.isEarned)
  }
}
