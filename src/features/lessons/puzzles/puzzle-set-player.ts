import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { type AppUiLocale, contentLocaleOf, courseContentLocales } from '#core/l10n/locale.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { AiSolve } from '#features/problems/ai-solve/ai-solve.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import { contentLanguageOf, isBattle, type LessonContent, type LessonSegment, textIn } from '../content/lesson.ts'
import type { LearningProgressStore } from '../data/progress.ts'
import type { LessonRunCounts } from '../lesson-complete-dialog.tsx'
import type { LessonHelp } from '../player/lesson-help.ts'
import type { LessonSounds } from '../player/lesson-player.ts'
import type { QuestionVoice } from '../player/question-voice.ts'
import type { StepPlay } from '../player/step-play.ts'
import { StepWalk, type WalkRecord } from '../player/step-walk.ts'
import type { AutoAdvanceStore } from './auto-advance.ts'
import { type CoachVisit, type PuzzleCoachHost, PuzzleCourseCoach } from './puzzle-course-coach.ts'
import { commentOn } from './set-remarks.ts'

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
  /** What the coach remembers from one set to the next. */
  readonly coachVisit?: CoachVisit | undefined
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
  readonly speech: CoachSpeechController
  readonly hints: Pick<LessonHelp, 'ask'>
  readonly explanations: Pick<LessonHelp, 'ask'>
  readonly newAi?: (lesson: LessonContent, step: LessonSegment) => AiSolve | undefined
  readonly lifecycle: Lifecycle
  readonly snackBars: Pick<SnackBars, 'show'>
  /** The lesson may be made for some coaches only. */
  readonly fitCoach?: (lesson: LessonContent) => Promise<void>
}

/**
 * A set of puzzles, one after another, with a coach who leads from each to the next. The set is done when every puzzle is
 * solved.
 */
export class PuzzleSetPlayer {
  readonly walk: StepWalk
  readonly coach: PuzzleCourseCoach
  ai: AiSolve | undefined
  celebrationCount = 0
  isFinished = false
  /** Something is being saved before it goes on. */
  isBusy = false

  private isTold = false

  constructor(
    private readonly set: PuzzleSet,
    locale: AppUiLocale,
    private readonly services: PuzzleSetServices,
  ) {
    const { voice, autoAdvance, speech } = services
    const host: PuzzleCoachHost = {
      canAct: () => this.canAct,
      isSpeaking: () => voice.narrator.state !== 'idle' || speech.isSpeaking,
      hush: () => this.silence(),
      comment: (...said) => commentOn(speech, ...said),
      save: () => this.flush(),
      goOn: () => this.goTo(this.walk.stepIndex + 1),
      finish: () => this.finish(),
    }
    this.coach = new PuzzleCourseCoach(autoAdvance, host, set.coachVisit)
    makeAutoObservable<this, 'set' | 'services'>(
      this,
      { walk: false, coach: false, set: false, services: false },
      { autoBind: true, deep: false },
    )
    this.walk = new StepWalk(contentLanguageOf(locale), {
      sounds: services.sounds,
      closed: this.endQuestion,
      mistaken: this.fail,
      accepted: this.coach.accepted,
      restarted: this.coach.restarted,
      acted: this.act,
      keep: this.keep,
    })
  }

  start() {
    const { lifecycle, sounds, progress, speech, voice } = this.services
    void this.load()
    sounds.prewarm('stonePlace', 'capture', 'correct', 'wrong')
    const stops = [
      this.coach.start(),
      voice.start(this.speak),
      lifecycle.listen((state) => state !== 'resumed' && this.coach.pause()),
      reaction(() => this.isMuted, this.mute, { fireImmediately: true }),
      reaction(
        () => this.movesOnBoard,
        (moves) => this.ai?.follow(moves),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
      this.walk.loads.cancel()
      this.leaveStep()
      speech.setMuted(false)
      void progress.flush().catch(() => {})
    }
  }

  get play(): StepPlay | undefined {
    return this.walk.play
  }

  /** Nothing else is going on here. */
  private get canAct(): boolean {
    const { play, set, services } = this
    if (!play || this.isExploring || this.isBusy || this.isFinished) return false
    return services.voice.isAttended && (set.isSessionCurrent?.() ?? true)
  }

  /** The player looks at the answer, or tries moves: nobody is led on from there. */
  get isExploring(): boolean {
    return this.play?.tryPlay !== undefined || this.play?.isExplaining === true
  }

  /** Something lies over the page, which takes no taps now. */
  get isHeld(): boolean {
    return this.services.voice.isHeld
  }

  /** Everything is solved, and is looked at again. */
  get isReview(): boolean {
    return this.set.isReview ?? false
  }

  get canAdvance(): boolean {
    if (this.isBusy || this.isHeld || (this.isFinished && !this.set.showResults)) return false
    return this.walk.canGoOn
  }

  // Loading

  async load(): Promise<void> {
    const { set, services } = this
    await this.walk.load(async () => {
      const [lesson] = await Promise.all([set.load(), services.progress.load()])
      await services.fitCoach?.(lesson)
      const record = services.progress.get(set.progressKey)
      return { lesson, steps: set.steps?.(lesson) ?? lesson.segments, record, isReview: set.isReview }
    }, this.enter)
  }

  // Steps

  private enter(index: number) {
    this.leaveStep()
    this.isFinished = false
    this.walk.enter(index)
    const { play, isLastStep, hasPassed } = this.walk
    const { lesson, step } = play!
    this.ai = this.services.newAi?.(lesson, step)
    this.coach.begin({
      id: `${lesson.slug}:${step.id}`,
      hasNext: !isLastStep,
      hasResults: this.set.showResults !== undefined,
      wasDone: hasPassed(step),
    })
    this.speak()
  }

  /** Says what belongs to what stands there: what is asked, or its answer. */
  private speak() {
    const { play } = this
    const { voice } = this.services
    if (!play?.question || play.tryPlay || isBattle(play.step)) return
    if (play.question.isClosed) voice.explain(play)
    else voice.ask(play.lesson, play.step)
  }

  /** Whoever wants quiet isn't led on either. */
  get isMuted(): boolean {
    return !this.coach.isAutomatic
  }

  toggleMuted(): Promise<void> {
    return this.coach.setAutomatic(this.isMuted)
  }

  private mute(isMuted: boolean) {
    const { voice, speech } = this.services
    voice.narrator.setMuted(isMuted)
    speech.setMuted(isMuted)
    // The boards of an answer go on, read or heard.
    if (this.play?.isExplaining) return
    voice.stop()
    if (!isMuted) this.speak()
  }

  /** Whoever goes is neither spoken to nor led on. */
  hush(): void {
    this.coach.pause()
    this.silence()
  }

  private silence() {
    this.services.voice.stop()
    this.services.speech.stopSpeaking()
  }

  private leaveStep() {
    this.silence()
    this.ai?.close()
    this.play?.end()
  }

  /** To another puzzle, once it is kept what has become of this one. */
  async goTo(index: number): Promise<void> {
    const { state, stepIndex, nearest } = this.walk
    const target = nearest(index)
    if (state !== 'ready' || this.isBusy || this.isHeld || target === stepIndex) return
    const isSaved = await this.saveFor(this.flush)
    if (isSaved) runInAction(() => this.enter(target))
  }

  /** Goes on by hand. */
  async next(): Promise<void> {
    if (!this.canAdvance) return
    const { walk } = this
    if (!walk.play!.isQuestion) walk.pass()
    this.coach.left()
    if (walk.isLastStep) await this.finish()
    else await this.goTo(walk.stepIndex + 1)
  }

  previous(): Promise<void> {
    this.coach.left()
    return this.goTo(this.walk.stepIndex - 1)
  }

  private async saveFor(work: () => Promise<void>): Promise<boolean> {
    this.isBusy = true
    try {
      await work()
      return true
    } catch (error) {
      console.warn(`${error}`)
      this.coach.refuse()
      return false
    } finally {
      runInAction(() => {
        this.isBusy = false
      })
    }
  }

  private keep(record: WalkRecord) {
    const { set, isFinished: completed, services } = this
    if (set.isSessionCurrent?.() !== false) services.progress.save({ ...record, slug: set.progressKey, completed })
  }

  private async flush(): Promise<void> {
    this.walk.save()
    await this.services.progress.flush()
    if (this.set.isSessionCurrent?.() === false) throw new Error('Account changed')
  }

  /** Another set is about to take the place of this one: answers whether it may, for all of this one is kept. */
  async release(): Promise<boolean> {
    const { state } = this.walk
    if (state === 'failed') return true
    if (state === 'loading' || this.isBusy) return false
    this.coach.explored()
    this.silence()
    const isSaved = await this.saveFor(this.flush)
    if (!isSaved) this.services.snackBars.show('couldNotSaveYourLearningProgress')
    return isSaved
  }

  /** The end: what is still open comes first. */
  async finish(): Promise<void> {
    const { set } = this
    const { steps, openQuestion } = this.walk
    if (this.isFinished) return set.showResults?.(this.walk.counts)
    if (openQuestion >= 0) return this.goTo(openQuestion)
    const isDone = await this.saveFor(async () => {
      if (!this.isTold) await set.finished(steps.length - 1)
      this.isTold = true
      runInAction(() => {
        this.isFinished = true
      })
      await this.flush()
    })
    if (!isDone) return this.services.snackBars.show('couldNotSaveYourLearningProgress')
    this.services.voice.stop()
    this.coach.complete()
    set.showResults?.(this.walk.counts)
  }

  // Answers

  private act() {
    this.coach.acted()
    this.services.voice.stop()
    this.ai?.close()
  }

  private fail() {
    const { play } = this
    if (play) this.coach.failed(textIn(play.step.wrongText, this.walk.language))
  }

  private endQuestion(isEarned: boolean) {
    const { play, language } = this.walk
    if (!play?.question) return
    const { quality } = play.question
    this.walk.pass(quality)
    this.coach.solved(isEarned, {
      isAssisted: quality !== 'independent',
      text: textIn(play.step.correctText, language),
    })
    if (!isEarned) return
    const { sounds, voice } = this.services
    sounds.play('correct')
    voice.explain(play)
    this.celebrationCount += 1
  }

  retry(): void {
    this.ai?.close()
    this.coach.retried()
    this.services.voice.stop()
    this.play?.retry()
    this.speak()
  }

  async hint(): Promise<void> {
    if (!(await this.walk.hint(this.services.hints))) return
    this.walk.markAssisted()
    this.coach.hinted()
  }

  async explain(): Promise<void> {
    const { play, services } = this
    if (!play) return
    const isGranted = play.isExplaining || (await services.explanations.ask(play.lesson, play.step))
    if (!isGranted || play !== this.play) return
    this.coach.explored()
    this.ai?.close()
    services.voice.stop()
    if (play.explain()) services.voice.explain(play)
  }

  /** Who reads on is not led away. */
  readSentence(sentence: number): void {
    this.coach.explored()
    this.play?.readSentence(sentence)
  }

  toggleTryPlay(): void {
    const { play, services } = this
    if (!play) return
    this.coach.explored()
    services.voice.stop()
    if (play.tryPlay) this.ai?.close()
    play.toggleTryPlay()
    services.voice.goOn(play)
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
    // It looks at the puzzle, not at a board of its answer.
    const isOpen = await ai.open(play.isExplaining ? [] : this.movesOnBoard)
    if (!isOpen || play !== this.play) return
    if (play.isExplaining) play.explain()
    if (!play.tryPlay) this.toggleTryPlay()
  }

  hold(isHeld: boolean): void {
    this.services.voice.hold(isHeld)
    if (isHeld) this.coach.pause()
  }
}
