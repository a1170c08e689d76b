import { makeAutoObservable } from 'mobx'
import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { TryPlay } from '#features/problems/player/try-play.ts'
import {
  type ContentLanguage,
  type LessonBoard,
  type LessonBoardSequence,
  type LessonContent,
  type LessonFrame,
  type LessonSegment,
  textIn,
} from '../content/lesson.ts'
import { isInteractive } from '../content/narration-script.ts'
import { SequenceClock } from '../content/sequence-clock.ts'
import { lessonTexts } from '../texts.ts'
import {
  boardOfStep,
  type Feedback,
  LessonQuestionPlay,
  type QuestionHost,
  type QuestionOptions,
} from './lesson-question.ts'

const plain =
  (text: string): Sayable =>
  () =>
    text

const usualFeedback: Readonly<Record<Feedback, Sayable>> = {
  right: 'correctBang',
  wrong: (texts) => texts.solvingFeedback('wrong'),
  tryAgain: lessonTexts.lookAtMark,
  revealed: (texts) => texts.solvingFeedback('revealed'),
}

/**
 * One step of a lesson while it stands there: its boards, its question, its answer when that is shown, and moves that are
 * only tried.
 */
export class StepPlay {
  /** Undefined in a step that is only read, or whose answer is faulty. */
  readonly question: LessonQuestionPlay | undefined
  readonly clock = new SequenceClock()
  tryPlay: TryPlay | undefined
  lastTryRefused = false
  /** Which sentence of the remark is read. */
  sentence = 0

  constructor(
    readonly lesson: LessonContent,
    readonly step: LessonSegment,
    private readonly language: ContentLanguage,
    private readonly host: QuestionHost,
    options?: QuestionOptions,
  ) {
    try {
      if (step.question) this.question = new LessonQuestionPlay(lesson, step, host, options)
    } catch (error) {
      // The step can still be passed over.
      console.warn(`The answer to ${step.id} is faulty: ${error}`)
    }
    makeAutoObservable<this, 'host' | 'language'>(
      this,
      { question: false, clock: false, lesson: false, step: false, host: false, language: false },
      { autoBind: true, deep: false },
    )
  }

  /** Nothing of it moves any more. */
  end(): void {
    this.clock.stop()
    this.question?.leave()
    this.endTryPlay()
  }

  get isQuestion(): boolean {
    return isInteractive(this.step)
  }

  /** The boards that are shown one after another: those of the step, or of its answer. */
  get sequence(): LessonBoardSequence | undefined {
    return this.clock.revealing ? this.step.question?.answerRevealSequence : this.step.boardSequence
  }

  get frame(): LessonFrame | undefined {
    const { sequence } = this
    const { frame } = this.clock
    return sequence && frame >= 0 ? sequence.frames[Math.min(frame, sequence.frames.length - 1)] : undefined
  }

  get board(): LessonBoard | undefined {
    return this.frame?.board ?? this.step.board ?? this.sequence?.baseBoard
  }

  /** What the lesson says at this moment, or what stands in where nobody has written anything. */
  get caption(): Sayable {
    const { step, language, question, clock } = this
    const told = this.frame ? textIn(this.frame.body, language) : ''
    const prompt = (step.question && textIn(step.question.prompt, language)) || textIn(step.body, language)
    if (!question || (clock.revealing && !clock.finished)) return plain(told || prompt)
    if (question.feedback && !this.tryPlay)
      return this.feedbackText ? plain(this.feedbackText) : usualFeedback[question.feedback]
    return plain((question.usedHint && textIn(step.hintText, language)) || prompt)
  }

  /** Praise and blame are for answers, not for what was shown or is only tried. */
  get tone(): 'plain' | 'right' | 'wrong' {
    const { question, tryPlay, isExplaining } = this
    if (!question?.feedback || question.feedback === 'revealed' || tryPlay || isExplaining) return 'plain'
    return question.feedback === 'right' ? 'right' : 'wrong'
  }

  /** What the lesson has to say to the last answer; empty where it has nothing. */
  get feedbackText(): string {
    const { step, question, language } = this
    if (!question?.feedback) return ''
    return question.isClosed
      ? textIn(step.correctText, language) || textIn(step.explanation, language)
      : textIn(step.wrongText, language)
  }

  /** What was written about the solved position, to be read sentence by sentence. */
  get remark(): readonly string[] {
    const { question, clock } = this
    const speech = this.step.frozenFeatureSpeech
    const isOver = question?.isClosed && (!clock.revealing || clock.finished)
    const isWritten = speech?.phase === 'AFTER_REVEAL' && speech.audioMode === 'TEXT_ONLY' && speech.text !== ''
    return isOver && isWritten ? speech.sentences : []
  }

  readSentence(sentence: number): void {
    this.sentence = sentence
  }

  /** The answer is being played on the board. */
  get isExplaining(): boolean {
    return this.clock.revealing
  }

  /** The answer was shown to its end, where its explanation stands. */
  get isExplained(): boolean {
    const { question, clock, sequence } = this
    if (clock.revealing) return clock.frame + 1 === sequence?.frames.length
    return question?.isClosed === true && !question.isEarned
  }

  /** Plays the answer, and stops when asked again. */
  explain(): void {
    if (this.clock.revealing) {
      this.clock.reset()
      return
    }
    this.endTryPlay()
    this.question?.reveal()
    this.clock.play(this.step.question?.answerRevealSequence, { revealing: true })
  }

  retry(): void {
    this.clock.reset()
    this.sentence = 0
    this.question?.retry()
  }

  tap(column: number, row: number): void {
    const { tryPlay, question } = this
    if (!tryPlay) {
      question?.tap(column, row)
      return
    }
    const captured = tryPlay.play({ column, row })
    this.lastTryRefused = captured === undefined
    if (captured !== undefined) this.host.sounds.play(captured > 0 ? 'capture' : 'stonePlace')
  }

  /** Whoever wants to know what happens otherwise can find out, until they have seen enough. */
  toggleTryPlay(): void {
    if (this.tryPlay) {
      this.endTryPlay()
      return
    }
    const { question, board, lesson, step, clock } = this
    clock.stop()
    const shown = question && !clock.revealing ? undefined : board
    const { size, stones } = shown ?? boardOfStep(lesson, step)
    const player = question?.player ?? 'black'
    this.tryPlay = new TryPlay(new GamePosition(new BoardPosition(size, { stones, toPlay: player }), player))
  }

  endTryPlay(): void {
    this.tryPlay = undefined
    this.lastTryRefused = false
  }
}
