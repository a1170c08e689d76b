import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { GamePosition } from '#core/go/game-position.ts'
import { type AppUiLocale, contentLocaleOf } from '#core/l10n/locale.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { Narrator } from '#core/narrator.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import { TryPlay } from '#features/problems/player/try-play.ts'
import {
  type ContentLanguage,
  type LessonBoard,
  type LessonContent,
  type LessonFrame,
  type LessonSegment,
  textIn,
} from '../content/lesson.ts'
import { buildNarrationScript, isInteractive, type NarrationTrack } from '../content/narration-script.ts'
import { SequenceClock } from '../content/sequence-clock.ts'
import { lessonStepsToPlay } from '../content/steps-to-play.ts'
import type { CourseLesson, LearnCourse } from '../data/course.ts'
import type { LearnRepository } from '../data/learn-repository.ts'
import type { LearningProgressStore } from '../data/progress.ts'
import type { LessonRunCounts } from '../lesson-complete-dialog.tsx'
import { lessonTexts } from '../texts.ts'
import type { LessonCoach } from './lesson-coach-remarks.ts'
import type { LessonHelp } from './lesson-help.ts'
import { boardOfStep, type Feedback, LessonQuestionPlay, type StepQuality } from './lesson-question.ts'

/** How long somebody reads a text, in milliseconds. */
export const lessonReadingTime = (text: string): number => clamp([...text.trim()].length * 90 + 1600, 3000, 9000)

/** What follows by itself waits at least so long. */
const leastPause = 800
const celebrationTime = 1200
const nudgeAfter = 30_000

export interface LessonPlayerServices {
  readonly learn: Pick<LearnRepository, 'loadLesson' | 'loadCourse' | 'prepareLesson' | 'complete'>
  readonly progress: Pick<LearningProgressStore, 'load' | 'of' | 'keyOf' | 'save' | 'flush'>
  readonly narrator: Narrator
  readonly sounds: { play(effect: SoundEffect): unknown; prewarm(...effects: readonly SoundEffect[]): unknown }
  readonly coach: Pick<LessonCoach, 'begin' | 'fit' | 'start' | 'tell' | 'isSpeaking' | 'hush' | 'speaker'>
  readonly help: Pick<LessonHelp, 'ask'>
  readonly lifecycle: Lifecycle
}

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

/** What comes after a lesson. */
export interface Onward {
  readonly next: CourseLesson | undefined
  /** The lesson's own exercises. */
  readonly practiceSlug: string | undefined
}

/**
 * A lesson from its first step to its last: what is read goes on by itself, what is asked waits for an answer. Where
 * somebody stops, they go on the next time.
 */
export class LessonPlayer {
  state: 'loading' | 'failed' | 'ready' = 'loading'
  lesson: LessonContent | undefined
  steps: readonly LessonSegment[] = []
  stepIndex = 0
  /** Undefined in a step that is only read, or whose answer is faulty. */
  question: LessonQuestionPlay | undefined
  /** Moves are tried on the board of the step. */
  tryPlay: TryPlay | undefined
  lastTryRefused = false
  /** Counts the right answers that the player found. */
  celebrationCount = 0
  /** Found at the first try and without help. */
  isCleanSolve = false
  isMuted = false
  /** The end of the lesson is shown. */
  isFinished = false
  onward: Onward = { next: undefined, practiceSlug: undefined }

  readonly clock = new SequenceClock()

  /** How each question was solved, by its step. */
  private qualities: ReadonlyMap<string, StepQuality> = new Map()
  private passed: ReadonlySet<string> = new Set()
  private isHeld = false
  private isNudged = false
  private stopQuestion: (() => void) | undefined
  /** Whatever waits belongs to one step, and ends with it. */
  private readonly runs = new CurrentRun()
  private readonly loads = new CurrentRun()
  private readonly onwardAlarm = new Alarm()
  private readonly nudgeAlarm = new Alarm()

  constructor(
    readonly slug: string,
    readonly locale: AppUiLocale,
    private readonly services: LessonPlayerServices,
  ) {
    makeAutoObservable<this, 'stopQuestion' | 'services'>(
      this,
      { slug: false, locale: false, clock: false, stopQuestion: false, services: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    const { lifecycle, narrator } = this.services
    void this.load()
    const stops = [lifecycle.listen(this.followSight), reaction(() => this.question?.hasBegun, this.waitForMove)]
    return () => {
      for (const stop of stops) stop()
      this.loads.cancel()
      this.leaveStep()
      narrator.close()
      this.services.coach.hush()
      void this.services.progress.flush().catch(() => {})
    }
  }

  get language(): ContentLanguage {
    return contentLocaleOf(this.locale) === 'zhCn' ? 'zh' : 'en'
  }

  get step(): LessonSegment | undefined {
    return this.steps[this.stepIndex]
  }

  get isLastStep(): boolean {
    return this.stepIndex >= this.steps.length - 1
  }

  get isQuestion(): boolean {
    return this.step !== undefined && isInteractive(this.step)
  }

  /** What is read may always be left; a question when it is answered. */
  get canAdvance(): boolean {
    const { step, question } = this
    if (!step || this.isFinished) return false
    return !question || question.isClosed || this.passed.has(step.id)
  }

  isPassed(step: LessonSegment): boolean {
    return this.passed.has(step.id)
  }

  get counts(): LessonRunCounts {
    const count = (quality: StepQuality) => this.steps.filter(({ id }) => this.qualities.get(id) === quality).length
    return { independent: count('independent'), withHints: count('assisted'), revealed: count('revealed') }
  }

  // Loading

  async load(): Promise<void> {
    const { learn, progress, coach } = this.services
    const isCurrent = this.loads.begin()
    this.state = 'loading'
    try {
      const [lesson] = await Promise.all([learn.loadLesson(this.slug, this.locale), progress.load(), coach.begin()])
      await coach.fit(lesson)
      if (isCurrent()) this.open(lesson)
    } catch (error) {
      if (!isCurrent()) return
      console.warn(`A lesson does not open: ${error}`)
      runInAction(() => {
        this.state = 'failed'
      })
    }
  }

  private open(lesson: LessonContent) {
    const { progress } = this.services
    const steps = lessonStepsToPlay(lesson)
    if (steps.length === 0) throw new Error('A lesson without steps')
    // Who has finished a lesson begins it anew.
    const record = progress.of(this.slug)
    const saved = record?.completed ? undefined : record
    runInAction(() => {
      this.lesson = lesson
      this.steps = steps
      this.qualities = new Map(Object.entries(saved?.practiceQuality ?? {}) as [string, StepQuality][])
      this.passed = new Set(saved?.completedSegmentIds)
      this.state = 'ready'
      this.enter(clamp(saved?.stepIndex ?? 0, 0, steps.length - 1))
    })
    void this.lookOnward()
  }

  /** Finds out what comes next, so that nobody waits for it at the end. */
  private async lookOnward() {
    const { learn } = this.services
    const course = await learn.loadCourse(this.locale, '').catch(() => undefined)
    if (!course) return
    runInAction(() => {
      this.onward = onwardIn(course, this.slug)
    })
    const { next } = this.onward
    if (next?.structure?.role === 'teaching') await learn.prepareLesson(next.slug, this.locale)
  }

  // Steps

  private enter(index: number) {
    this.leaveStep()
    this.stepIndex = index
    this.lastTryRefused = false
    this.isCleanSolve = false
    this.isNudged = false
    this.clock.reset()
    this.runs.begin()
    this.openQuestion()
    this.save()
    this.narrate()
    this.waitForMove()
  }

  private leaveStep() {
    this.runs.cancel()
    this.onwardAlarm.clear()
    this.nudgeAlarm.clear()
    this.clock.stop()
    this.services.narrator.stop()
    this.stopQuestion?.()
    this.tryPlay = undefined
  }

  private openQuestion() {
    const { step, lesson } = this
    this.question = undefined
    this.stopQuestion = undefined
    if (!step?.question || !lesson) return
    const { sounds } = this.services
    const host = { sounds, closed: this.endQuestion, mistaken: this.comfort, acted: this.act }
    try {
      this.question = new LessonQuestionPlay(lesson, step, host, { isForgiving: true })
      this.stopQuestion = this.question.start()
    } catch (error) {
      // The step can still be passed over.
      console.warn(`The answer to ${step.id} is faulty: ${error}`)
    }
  }

  /** Where there is no such step, the nearest one. */
  goTo(index: number): void {
    const target = clamp(index, 0, this.steps.length - 1)
    if (this.state === 'ready' && !this.isFinished && target !== this.stepIndex) this.enter(target)
  }

  previous(): void {
    this.goTo(this.stepIndex - 1)
  }

  next(): void {
    if (!this.canAdvance) return
    if (!this.isQuestion) this.passed = new Set(this.passed).add(this.step!.id)
    if (this.isLastStep) void this.finish()
    else this.enter(this.stepIndex + 1)
  }

  /** Goes on by itself, as long as nothing else has happened. */
  private advanceAfter(milliseconds: number) {
    this.onwardAlarm.set(milliseconds, () => {
      const { coach, lifecycle } = this.services
      if (this.isHeld || lifecycle.state !== 'resumed' || coach.isSpeaking) this.advanceAfter(leastPause)
      else this.next()
    })
  }

  private save(completed = false) {
    const { progress } = this.services
    progress.save({
      slug: progress.keyOf(this.slug),
      stepIndex: this.stepIndex,
      total: this.steps.length,
      // A finished lesson stays finished, however often it is played again.
      completed: completed || progress.of(this.slug)?.completed === true,
      updatedAtMs: Date.now(),
      completedSegmentIds: [...this.passed],
      practiceQuality: Object.fromEntries(this.qualities),
    })
  }

  async finish(): Promise<void> {
    const { progress, learn } = this.services
    this.leaveStep()
    this.save(true)
    this.isFinished = true
    await progress.flush().catch((error: unknown) => console.warn(`${error}`))
    await learn
      .complete({ slug: this.slug, lastStep: Math.max(0, this.steps.length - 1) })
      .catch((error: unknown) => console.warn(`A finished lesson is not told: ${error}`))
  }

  // What is told

  /** The boards that are shown one after another: those of the step, or of its answer. */
  get sequence() {
    return this.clock.revealing ? this.step?.question?.answerRevealSequence : this.step?.boardSequence
  }

  get frame(): LessonFrame | undefined {
    const { sequence } = this
    const { frame } = this.clock
    return sequence && frame >= 0 ? sequence.frames[Math.min(frame, sequence.frames.length - 1)] : undefined
  }

  get board(): LessonBoard | undefined {
    return this.frame?.board ?? this.step?.board ?? this.sequence?.baseBoard
  }

  /** The answer is being played on the board. */
  get isExplaining(): boolean {
    return this.clock.revealing
  }

  /** What the lesson says at this moment, or what stands in where nobody has written anything. */
  get caption(): Sayable {
    const { step, language, question, clock } = this
    if (!step) return 'noLessonSteps'
    const told = textIn(this.frame?.body ?? { zh: '', en: '' }, language)
    const prompt = (step.question && textIn(step.question.prompt, language)) || textIn(step.body, language)
    if (!question) return plain(told || prompt)
    if (clock.revealing && !clock.finished) return plain(told || prompt)
    const own = this.feedbackText
    if (own) return plain(own)
    if (question.feedback) return usualFeedback[question.feedback]
    return plain((question.usedHint && textIn(step.hintText, language)) || prompt)
  }

  /** What the lesson has to say to the last answer; empty where it has nothing. */
  private get feedbackText(): string {
    const { step, question, language } = this
    const feedback = question?.feedback
    if (!step || !feedback) return ''
    return question.isClosed
      ? textIn(step.correctText, language) || textIn(step.explanation, language)
      : textIn(step.wrongText, language)
  }

  /** What is read is read out, and then the lesson goes on. */
  private narrate() {
    const { step, lesson } = this
    if (!step || !lesson || this.isQuestion) return
    const { narrator, coach } = this.services
    const speaker = { language: this.language, muted: this.isMuted, ...coach.speaker }
    const { tracks } = buildNarrationScript(lesson, step, speaker)
    this.clock.play(step.boardSequence)
    const lines: readonly Pick<NarrationTrack, 'url' | 'text' | 'frameIndex'>[] =
      tracks.length > 0 ? tracks : [{ url: '', text: textIn(step.body, this.language) }]
    narrator.play(
      lines.map(({ url, text }) => ({ text, ...(url && { clip: url }) })),
      {
        onLine: (line) => {
          const { frameIndex } = lines[line]!
          if (frameIndex !== undefined) this.clock.show(frameIndex)
        },
        onEnd: () => this.advanceAfter(Math.max(this.clock.remaining, leastPause)),
      },
    )
  }

  /** The voice that reads the lesson out is heard. */
  get isTalking(): boolean {
    return this.services.narrator.isHeard
  }

  /** From the first board on. */
  replay(): void {
    this.onwardAlarm.clear()
    this.narrate()
  }

  /** Looks at one of the boards for as long as one likes. */
  showFrame(frame: number): void {
    if (this.isQuestion || !this.step?.boardSequence?.frames[frame]) return
    this.services.narrator.stop()
    this.onwardAlarm.clear()
    this.clock.stop()
    this.clock.show(frame)
  }

  toggleMuted(): void {
    this.isMuted = !this.isMuted
    this.services.narrator.setMuted(this.isMuted)
    if (this.isMuted) this.services.coach.hush()
  }

  // Answers

  private act() {
    this.nudgeAlarm.clear()
    this.isNudged = false
    this.clock.reset()
  }

  private comfort() {
    if (!this.feedbackText) this.services.coach.tell('wrongMove', this.step!.id)
  }

  private endQuestion(isEarned: boolean) {
    const { step, question } = this
    const { sounds, coach } = this.services
    if (!step || !question) return
    const isNew = !this.passed.has(step.id)
    if (isNew) this.qualities = new Map(this.qualities).set(step.id, question.quality)
    this.passed = new Set(this.passed).add(step.id)
    this.save()
    if (!isEarned) return
    sounds.play('correct')
    this.isCleanSolve = question.wrongCount === 0 && question.quality === 'independent'
    this.celebrationCount += 1
    // The coach praises in their own words where the lesson has none.
    if (!this.feedbackText) coach.tell('answerCorrect', step.id)
    this.advanceAfter(Math.max(celebrationTime, lessonReadingTime(this.feedbackText)))
  }

  retry(): void {
    if (!this.question) return
    this.onwardAlarm.clear()
    this.clock.reset()
    this.question.retry()
    this.waitForMove()
  }

  /** Points at a good move, as often as the day allows. */
  async hint(): Promise<void> {
    const { question, step, lesson } = this
    if (!question?.canHint || !step || !lesson || this.tryPlay) return
    const isGranted = await this.services.help.ask(lesson, step)
    if (isGranted && question === this.question && !this.tryPlay) question.showHint()
  }

  /** Plays the answer, and stops when asked again. */
  explain(): void {
    const { question, step } = this
    if (!question || !step) return
    this.onwardAlarm.clear()
    if (this.clock.revealing) {
      this.clock.reset()
      return
    }
    this.endTryPlay()
    question.reveal()
    this.clock.play(step.question?.answerRevealSequence, { revealing: true })
  }

  // Trying moves

  /** Whoever wants to know what happens otherwise can find out. */
  startTryPlay(): void {
    const { lesson, step, question, board } = this
    if (!lesson || !step) return
    this.onwardAlarm.clear()
    this.services.narrator.stop()
    this.clock.stop()
    const shown = board ?? { size: lesson.boardSize, stones: lesson.stones }
    const player = question?.player ?? 'black'
    const { size, stones } = question && !this.clock.revealing ? boardOfStep(lesson, step) : shown
    this.tryPlay = new TryPlay(new GamePosition(new BoardPosition(size, { stones, toPlay: player }), player))
  }

  endTryPlay(): void {
    this.tryPlay = undefined
    this.lastTryRefused = false
  }

  tap(column: number, row: number): void {
    const { tryPlay, question } = this
    if (!tryPlay) {
      question?.tap(column, row)
      return
    }
    const captured = tryPlay.play({ column, row })
    this.lastTryRefused = captured === undefined
    if (captured !== undefined) this.services.sounds.play(captured > 0 ? 'capture' : 'stonePlace')
  }

  // Waiting

  /** Somebody who does nothing for a while gets a word. */
  private waitForMove() {
    this.nudgeAlarm.clear()
    if (!this.question || this.question.isClosed || this.isNudged) return
    this.nudgeAlarm.set(nudgeAfter, this.nudge)
  }

  private nudge() {
    const { coach, lifecycle } = this.services
    if (!this.question || this.question.isClosed || this.isNudged || lifecycle.state !== 'resumed') return
    if (coach.isSpeaking || this.isHeld || this.tryPlay) return this.nudgeAlarm.set(1000, this.nudge)
    this.isNudged = true
    coach.tell('interactionIdle', this.step!.id)
  }

  /** Something lies over the lesson: it waits. */
  hold(isHeld: boolean): void {
    this.isHeld = isHeld
    this.followSight()
  }

  private followSight() {
    const { narrator, lifecycle } = this.services
    if (this.isHeld || lifecycle.state !== 'resumed') narrator.pause()
    else narrator.resume()
    if (lifecycle.state === 'resumed') this.waitForMove()
    else {
      this.nudgeAlarm.clear()
      void this.services.progress.flush().catch(() => {})
    }
  }
}

/** The next lesson of a course, and the exercises of this one. */
export function onwardIn({ lessons }: LearnCourse, slug: string): Onward {
  const at = lessons.findIndex((lesson) => lesson.slug === slug)
  const own = lessons[at]
  return {
    next: own && lessons.slice(at + 1).find(({ structure }) => structure?.role !== 'practice'),
    practiceSlug: own?.structure?.practice?.lessonSlug || undefined,
  }
}
