import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import { type AppUiLocale, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { AiSolve } from '#features/problems/ai-solve/ai-solve.ts'
import {
  type ContentLanguage,
  contentLanguageOf,
  isBattle,
  type LessonContent,
  type LessonSegment,
  textIn,
} from '../content/lesson.ts'
import { isInteractive } from '../content/narration-script.ts'
import type { LearningProgressStore } from '../data/progress.ts'
import type { LessonRunCounts } from '../lesson-complete-dialog.tsx'
import type { LessonHelp } from '../player/lesson-help.ts'
import type { LessonSounds } from '../player/lesson-player.ts'
import type { StepQuality } from '../player/lesson-question.ts'
import { LessonTally } from '../player/lesson-tally.ts'
import type { QuestionVoice } from '../player/question-voice.ts'
import { StepPlay } from '../player/step-play.ts'
import type { AutoAdvanceStore } from './auto-advance.ts'
import { PuzzleCourseCoach } from './puzzle-course-coach.ts'

/** Puzzles that belong together: the questions of a lesson, or a group of its exercises. */
export interface PuzzleSet {
  /** What the progress is kept under: see `puzzleProgressKey`. */
  readonly progressKey: string
  load(): Promise<LessonContent>
  /** Which of the lesson's steps; without it all. */
  readonly steps?: ((lesson: LessonContent) => readonly LessonSegment[]) | undefined
  /** Everything is solved, and is looked at again. */
  readonly isReview?: boolean | undefined
  /** The end is reached, for the first time in this visit. Where it fails, the player can try again. */
  readonly finished: (lastStep: number) => Promise<void>
  readonly showResults?: ((counts: LessonRunCounts) => void) | undefined
  /** False as soon as somebody else plays here: nothing is saved under another name. */
  readonly isSessionCurrent?: (() => boolean) | undefined
}

/** Scope, language and lesson: a set is another one in each language. */
export const puzzleProgressKey = (scope: string, locale: AppUiLocale, slug: string): string =>
  `${scope}:${courseContentLocales[contentLocaleOf(locale)].wireValue}:${slug}`

export interface PuzzleSetServices {
  readonly progress: Pick<LearningProgressStore, 'load' | 'get' | 'save' | 'flush'>
  readonly autoAdvance: Pick<AutoAdvanceStore, 'load' | 'save'>
  readonly sounds: LessonSounds
  readonly voice: QuestionVoice
  readonly hints: Pick<LessonHelp, 'ask'>
  readonly explanations: Pick<LessonHelp, 'ask'>
  readonly newAi?: (lesson: LessonContent, step: LessonSegment) => AiSolve | undefined
  readonly lifecycle: Lifecycle
}

/**
 * A set of puzzles, one after another, with a coach who leads from each to the next. The set is done when every puzzle is
 * solved.
 */
export class PuzzleSetPlayer {
  state: 'loading' | 'failed' | 'ready' = 'loading'
  lesson: LessonContent | undefined
  steps: readonly LessonSegment[] = []
  stepIndex = 0
  play: StepPlay | undefined
  ai: AiSolve | undefined
  celebrationCount = 0
  isFinished = false
  /** Something is being saved before it goes on. */
  isBusy = false
  /** The page around it wants no taps now. */
  isHeld = false

  readonly tally = new LessonTally()
  readonly coach: PuzzleCourseCoach

  private isTold = false
  private readonly loads = new CurrentRun()

  constructor(
    private readonly set: PuzzleSet,
    readonly locale: AppUiLocale,
    private readonly services: PuzzleSetServices,
  ) {
    const { voice, autoAdvance } = services
    this.coach = new PuzzleCourseCoach(autoAdvance, {
      canAct: () => this.canAct,
      isSpeaking: () => voice.narrator.state !== 'idle',
      hush: voice.narrator.stop,
      save: () => this.keep(),
      goOn: () => this.goTo(this.stepIndex + 1),
      finish: () => this.finish(),
    })
    makeAutoObservable<this, 'set' | 'services'>(
      this,
      { tally: false, coach: false, set: false, services: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    const { lifecycle, sounds, progress } = this.services
    void this.load()
    sounds.prewarm('stonePlace', 'capture', 'correct', 'wrong')
    const stops = [
      this.coach.start(),
      lifecycle.listen((state) => state !== 'resumed' && this.hush()),
      reaction(() => this.play?.isExplained, this.explainAloud),
      reaction(
        () => this.movesOnBoard,
        (moves) => this.ai?.follow(moves),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
      this.loads.cancel()
      this.leaveStep()
      this.services.voice.narrator.close()
      void progress.flush().catch(() => {})
    }
  }

  get language(): ContentLanguage {
    return contentLanguageOf(this.locale)
  }

  get isLastStep(): boolean {
    return this.stepIndex >= this.steps.length - 1
  }

  /** Nothing else is going on here. */
  private get canAct(): boolean {
    const { play, set, services } = this
    const isQuiet = this.state === 'ready' && !this.isBusy && !this.isFinished && !this.isHeld
    const isFree = !play?.tryPlay && !play?.isExplaining
    return isQuiet && isFree && services.lifecycle.state === 'resumed' && (set.isSessionCurrent?.() ?? true)
  }

  get canAdvance(): boolean {
    const { play } = this
    if (!play || this.isBusy || this.isHeld || (this.isFinished && !this.set.showResults)) return false
    return !play.isQuestion || (play.question?.isClosed ?? true) || this.tally.hasPassed(play.step)
  }

  // Loading

  async load(): Promise<void> {
    const { set, services } = this
    const isCurrent = this.loads.begin()
    this.state = 'loading'
    try {
      const [lesson] = await Promise.all([set.load(), services.progress.load()])
      if (isCurrent()) this.open(lesson)
    } catch (error) {
      if (!isCurrent()) return
      console.warn(`A set of puzzles does not open: ${error}`)
      runInAction(() => {
        this.state = 'failed'
      })
    }
  }

  private open(lesson: LessonContent) {
    const { set, services } = this
    const steps = set.steps?.(lesson) ?? lesson.segments
    if (steps.length === 0) throw new Error('A set without puzzles')
    const record = services.progress.get(set.progressKey)
    const saved = record?.completed && !set.isReview ? undefined : record
    this.lesson = lesson
    this.steps = steps
    this.tally.restore(saved)
    this.state = 'ready'
    this.enter(saved && !record?.completed ? clamp(saved.stepIndex, 0, steps.length - 1) : 0)
  }

  // Steps

  private enter(index: number) {
    this.leaveStep()
    const { sounds, newAi } = this.services
    const step = this.steps[index]!
    const { accepted } = this.coach
    const host = { sounds, closed: this.endQuestion, mistaken: this.fail, acted: this.act, accepted }
    this.stepIndex = index
    this.isFinished = false
    this.play = new StepPlay(this.lesson!, step, this.language, host)
    this.ai = newAi?.(this.lesson!, step)
    this.coach.begin({
      id: `${this.lesson!.slug}:${step.id}`,
      hasNext: !this.isLastStep,
      hasResults: this.set.showResults !== undefined,
      wasDone: this.tally.hasPassed(step),
    })
    this.save()
    this.ask()
  }

  /** Reads the question out, unless it is fought out. */
  private ask() {
    const { lesson, play } = this
    if (lesson && play?.question && !isBattle(play.step)) this.services.voice.ask(lesson, play.step)
  }

  /** There is something to be heard in this set. */
  get isRecorded(): boolean {
    return (this.lesson?.media.size ?? 0) > 0
  }

  get isMuted(): boolean {
    return this.services.voice.narrator.isMuted
  }

  /** Whoever wants to hear the coach hears what is asked. */
  toggleMuted(): void {
    const { narrator } = this.services.voice
    narrator.stop()
    narrator.setMuted(!narrator.isMuted)
    if (!this.play?.question?.isClosed) this.ask()
  }

  private explainAloud() {
    const { lesson, play } = this
    if (lesson && play?.isExplained) this.services.voice.explain(lesson, play.step)
  }

  private hush() {
    this.coach.pause()
    this.services.voice.narrator.stop()
  }

  private leaveStep() {
    this.services.voice.narrator.stop()
    this.ai?.close()
    this.play?.end()
  }

  /** To another puzzle, once it is kept what has become of this one. */
  async goTo(index: number): Promise<void> {
    const target = clamp(index, 0, this.steps.length - 1)
    if (this.state !== 'ready' || this.isBusy || this.isHeld || target === this.stepIndex) return
    const isSaved = await this.saveFor(() => this.keep())
    if (isSaved) runInAction(() => this.enter(target))
  }

  /** Goes on by hand. */
  async next(): Promise<void> {
    if (!this.canAdvance) return
    const { play } = this
    if (play && !play.isQuestion) this.tally.pass(play.step)
    this.coach.left()
    if (this.isLastStep) await this.finish()
    else await this.goTo(this.stepIndex + 1)
  }

  previous(): Promise<void> {
    this.coach.left()
    return this.goTo(this.stepIndex - 1)
  }

  private async saveFor(work: () => Promise<void>): Promise<boolean> {
    this.isBusy = true
    try {
      await work()
      return true
    } catch (error) {
      console.warn(`${error}`)
      this.coach.pause()
      runInAction(() => {
        this.coach.status = 'saveFailed'
      })
      return false
    } finally {
      runInAction(() => {
        this.isBusy = false
      })
    }
  }

  private save() {
    const { progress } = this.services
    if (this.set.isSessionCurrent?.() === false) return
    progress.save({
      slug: this.set.progressKey,
      stepIndex: this.stepIndex,
      total: this.steps.length,
      completed: this.isFinished,
      updatedAtMs: Date.now(),
      ...this.tally.record,
    })
  }

  private async keep(): Promise<void> {
    this.save()
    await this.services.progress.flush()
    if (this.set.isSessionCurrent?.() === false) throw new Error('Account changed')
  }

  /** The end: what is still open comes first. */
  async finish(): Promise<void> {
    const { set, steps, tally } = this
    if (this.isFinished) return set.showResults?.(this.counts)
    const open = steps.findIndex((step) => isInteractive(step) && !tally.hasPassed(step))
    if (open >= 0) return this.goTo(open)
    const isDone = await this.saveFor(async () => {
      if (!this.isTold) await set.finished(steps.length - 1)
      this.isTold = true
      runInAction(() => {
        this.isFinished = true
      })
      await this.keep()
    })
    if (!isDone) return
    this.coach.complete()
    set.showResults?.(this.counts)
  }

  get counts(): LessonRunCounts {
    return this.tally.countsOf(this.steps)
  }

  // Answers

  private act() {
    this.coach.acted()
    this.services.voice.narrator.stop()
    this.ai?.close()
  }

  private fail() {
    const { play } = this
    if (play) this.coach.failed(textIn(play.step.wrongText, this.language))
  }

  private endQuestion(isEarned: boolean) {
    const { play } = this
    if (!play?.question) return
    const { quality } = play.question
    this.tally.pass(play.step, quality)
    this.save()
    this.coach.solved(isEarned, {
      isAssisted: quality !== 'independent',
      text: textIn(play.step.correctText, this.language),
    })
    if (!isEarned) return
    const { sounds, voice } = this.services
    sounds.play('correct')
    voice.explain(play.lesson, play.step)
    this.celebrationCount += 1
  }

  /** A step that is fought out is won. */
  winBattle(quality: StepQuality): void {
    if (!this.play) return
    this.tally.pass(this.play.step, quality)
    this.save()
  }

  retry(): void {
    this.coach.retried()
    this.play?.retry()
    this.ask()
  }

  async hint(): Promise<void> {
    const { play, lesson } = this
    if (!play?.question?.canHint || !lesson || play.tryPlay) return
    const isGranted = await this.services.hints.ask(lesson, play.step)
    if (!isGranted || play !== this.play || play.tryPlay) return
    play.question.showHint()
    this.tally.markAssisted(play.step)
    this.coach.hinted()
    this.save()
  }

  async explain(): Promise<void> {
    const { play, lesson, services } = this
    if (!play || !lesson) return
    const isGranted = play.isExplaining || (await services.explanations.ask(lesson, play.step))
    if (!isGranted || play !== this.play) return
    this.coach.explored()
    play.explain()
  }

  /** Who reads on is not led away. */
  readSentence(sentence: number): void {
    this.coach.explored()
    this.play?.readSentence(sentence)
  }

  toggleTryPlay(): void {
    const { play } = this
    if (!play) return
    this.coach.explored()
    if (play.tryPlay) {
      this.ai?.close()
      play.endTryPlay()
    } else play.startTryPlay()
  }

  /** What was played from the puzzle's own position on, for the engine. */
  get movesOnBoard() {
    const { tryPlay } = this.play ?? {}
    return (tryPlay?.at.moves ?? []).flatMap(({ point }) => (point ? [point] : []))
  }

  /** The engine's moves are seen beside moves that can be tried. */
  async askAi(): Promise<void> {
    const { ai, play } = this
    if (!ai || !play) return
    if (ai.isOpen) {
      ai.close()
      return
    }
    const isOpen = await ai.open(this.movesOnBoard)
    if (isOpen && play === this.play && !play.tryPlay) this.toggleTryPlay()
  }

  hold(isHeld: boolean): void {
    this.isHeld = isHeld
    if (isHeld) this.hush()
  }
}
