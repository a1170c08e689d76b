import { makeAutoObservable } from 'mobx'
import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import { type BoardPoint, type Move, samePoint } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import { TryPlay } from '#features/problems/player/try-play.ts'
import {
  type ContentLanguage,
  isBattle,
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
  type QuestionPlace,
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

const isSamePosition = (stones: readonly Move[], others: readonly Move[]): boolean =>
  stones.length === others.length &&
  stones.every((stone) => others.some((other) => samePoint(stone, other) && stone.color === other.color))

/** The boards of the moves that have led to a position. */
function boardsOn(position: GamePosition): readonly Pick<LessonFrame, 'board'>[] {
  const boards: Pick<LessonFrame, 'board'>[] = []
  for (let at: GamePosition | undefined = position; at; at = at.before) {
    boards.unshift({ board: { size: at.board.size, stones: at.stones, marks: [], allowUserMoves: false } })
  }
  return boards
}

function sequenceOf(boards: readonly Partial<Pick<LessonFrame, 'board' | 'body'>>[]): LessonBoardSequence {
  const frames = boards.flatMap(({ board, body = { zh: '', en: '' } }) => (board ? [{ board, body }] : []))
  return { playbackVersion: 1, intervalMs: 1400, frames, beats: [] }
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
  private answer: LessonBoardSequence | undefined

  constructor(
    readonly lesson: LessonContent,
    readonly step: LessonSegment,
    private readonly language: ContentLanguage,
    private readonly host: QuestionHost,
    private readonly place: QuestionPlace = 'puzzles',
  ) {
    try {
      if (step.question) this.question = new LessonQuestionPlay(lesson, step, host, place)
    } catch (error) {
      // The step can still be passed over.
      console.warn(`The answer to ${step.id} is faulty: ${error}`)
    }
    makeAutoObservable<this, 'host' | 'language' | 'place'>(
      this,
      { question: false, clock: false, lesson: false, step: false, host: false, language: false, place: false },
      { autoBind: true, deep: false },
    )
  }

  /** Its question can't be asked, for its answer is none. */
  get isFaulty(): boolean {
    return this.step.question !== undefined && !this.question && !isBattle(this.step)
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
    return this.clock.revealing ? this.answer : this.step.boardSequence
  }

  get frame(): LessonFrame | undefined {
    const { sequence } = this
    const { frame } = this.clock
    return sequence && frame >= 0 ? sequence.frames[Math.min(frame, sequence.frames.length - 1)] : undefined
  }

  /** What was played last on the way to the board of an answer. */
  get answeredMove(): BoardPoint | undefined {
    const { sequence, clock, frame } = this
    const before = clock.revealing ? sequence?.frames[clock.frame - 1]?.board.stones : undefined
    return before && frame?.board.stones.find((stone) => !before.some((other) => samePoint(stone, other)))
  }

  /** Which of the texts to its boards stands there; several boards may lead to one. */
  get textIndex(): number {
    const { sequence, clock } = this
    const before = sequence?.beats.filter(({ frameIndex }) => frameIndex < clock.frame)
    return before?.length || Math.max(0, clock.frame)
  }

  get board(): LessonBoard | undefined {
    return this.frame?.board ?? this.step.board ?? this.sequence?.baseBoard
  }

  /** What the lesson says at this moment, or what stands in where nobody has written anything. */
  get caption(): Sayable {
    const { step, language, question, clock } = this
    const told = this.frame ? textIn(this.frame.body, language) : ''
    const prompt = (step.question && textIn(step.question.prompt, language)) || textIn(step.body, language)
    const isAside = this.place === 'exercise'
    if (!question || (clock.revealing && (isAside || !clock.finished))) return plain(told || prompt)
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
    const { step, question, language, place, clock } = this
    if (!question?.feedback) return ''
    if (!question.isClosed) return textIn(step.wrongText, language)
    const [correct, explanation] = [step.correctText, step.explanation].map((text) => textIn(text, language))
    // Beside a set of puzzles the coach has said already that it is right.
    return (place === 'puzzles' || clock.finished) && explanation ? explanation : correct || explanation || ''
  }

  /** What was written about the solved position, to be read sentence by sentence. */
  get remark(): readonly string[] {
    const { question, clock, tryPlay } = this
    const speech = this.step.frozenFeatureSpeech
    const isOver = question?.isClosed && !tryPlay && (!clock.revealing || clock.finished)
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

  /** By themselves the boards of the answer have come to the last one, where its explanation stands. */
  get isExplained(): boolean {
    const { clock, sequence } = this
    return clock.revealing && !clock.followsVoice && clock.frame + 1 === sequence?.frames.length
  }

  /**
   * Shows the answer, and no more of it when asked again: answers which. Beside an exercise it is only looked at: that is
   * still to be solved. In a lesson the boards follow each other by themselves, elsewhere whoever explains them leads on.
   */
  explain(): boolean {
    this.endTryPlay()
    if (this.clock.revealing) {
      this.clock.reset()
      return false
    }
    if (this.place !== 'exercise') this.question?.reveal()
    this.answer = this.boardsOfAnswer
    this.showAnswer()
    return true
  }

  private showAnswer(from = 0) {
    this.clock.play(this.answer, { revealing: true, autoAdvance: this.place === 'lesson', from })
  }

  private get boardsOfAnswer(): LessonBoardSequence | undefined {
    const { step, question, place } = this
    const { answerRevealSequence: told } = step.question ?? {}
    if (place === 'exercise') return told ?? step.boardSequence ?? sequenceOf([{ ...step, body: step.correctText }])
    const { position } = question ?? {}
    const isTold = told?.frames.some(({ board }) => position && isSamePosition(board.stones, position.stones))
    // Whoever has found another way looks at that one.
    return told && position && !isTold ? sequenceOf(boardsOn(position)) : told
  }

  retry(): void {
    this.endTryPlay()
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
    else if (this.place === 'exercise') this.host.sounds.play('wrong')
  }

  /** Whoever wants to know what happens otherwise can find out, until they have seen enough. */
  toggleTryPlay(): void {
    const { question, board, lesson, step, clock, place } = this
    if (this.tryPlay) {
      this.endTryPlay()
      if (clock.revealing && !clock.finished) this.showAnswer(clock.frame)
      return
    }
    const player = question?.player ?? 'black'
    const isAside = place === 'exercise'
    if (isAside) clock.reset()
    clock.stop()
    const reached = isAside ? question?.position : undefined
    const shown = question && !clock.revealing ? undefined : board
    const { size, stones } = shown ?? boardOfStep(lesson, step)
    const begin = new BoardPosition(size, { stones: reached?.stones ?? stones, toPlay: player })
    this.tryPlay = new TryPlay(reached?.toPlay === player ? reached : new GamePosition(begin, player))
  }

  endTryPlay(): void {
    this.tryPlay = undefined
    this.lastTryRefused = false
  }
}
