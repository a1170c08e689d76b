import { makeAutoObservable, runInAction } from 'mobx'
import { inTime } from '#core/alarm.ts'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { orUnheard } from '#core/net/explain.ts'
import type { Outbox } from '#core/outbox.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import { type ContentLanguage, contentLanguageOf, type LessonContent, type LessonSegment } from '../content/lesson.ts'
import type { LearnRepository } from '../data/learn-repository.ts'
import type { LearningProgressStore } from '../data/progress.ts'
import { AutoNext } from '../player/auto-next.ts'
import type { LessonCoach } from '../player/lesson-coach-remarks.ts'
import type { LessonSounds } from '../player/lesson-player.ts'
import type { QuestionVoice } from '../player/question-voice.ts'
import { StepPlay } from '../player/step-play.ts'
import type { PracticeAnswer, PracticeVerdicts } from './practice-answers.ts'

/** So long a solved exercise stands there before the next one comes. */
const solvedShown = 1600
/** The coach may finish a sentence. */
const patience = 3000
/** So long the exercises wait for what the server knows of them. */
const serverPatience = 3000

export interface PracticeServices {
  readonly learn: Pick<LearnRepository, 'loadLesson'>
  readonly progress: Pick<LearningProgressStore, 'load' | 'of' | 'keyOf' | 'save' | 'flush'>
  readonly askVerdicts: (slug: string) => Promise<PracticeVerdicts>
  readonly answers: Pick<Outbox<PracticeAnswer, PracticeVerdicts>, 'add' | 'retry' | 'waiting'>
  readonly sounds: LessonSounds
  readonly coach: Pick<LessonCoach, 'begin' | 'start' | 'tell' | 'isSpeaking' | 'hush' | 'mute'>
  readonly voice: QuestionVoice
}

/**
 * The exercises of a lesson, from the first that has no answer yet, on whichever device the others were answered. The last
 * answer to an exercise counts.
 */
export class Practice {
  state: 'loading' | 'failed' | 'ready' = 'loading'
  lesson: LessonContent | undefined
  verdicts: PracticeVerdicts = new Map()
  /** What is asked now: all that was left, or what went wrong. */
  run: readonly LessonSegment[] = []
  index = 0
  /** Undefined when the run is over. */
  play: StepPlay | undefined
  isMuted = false

  /** Of this run: whoever goes back finds what they have solved. */
  private plays = new Map<string, StepPlay>()
  private readonly loads = new CurrentRun()
  readonly autoNext = new AutoNext(
    () => this.next(),
    (waited) => {
      const { coach, voice } = this.services
      return !voice.isAttended || (coach.isSpeaking && waited < patience)
    },
  )

  constructor(
    private readonly slug: string,
    private readonly locale: AppUiLocale,
    private readonly services: PracticeServices,
  ) {
    makeAutoObservable<this, 'services' | 'plays'>(
      this,
      { services: false, plays: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    const { coach, sounds, progress, voice } = this.services
    const stops = [coach.start(), voice.start(this.speakAnew)]
    sounds.prewarm('stonePlace', 'capture', 'correct', 'wrong')
    void this.load()
    return () => {
      this.loads.cancel()
      this.leave()
      for (const stop of stops) stop()
      coach.hush()
      void progress.flush().catch(() => {})
    }
  }

  async load(): Promise<void> {
    const { learn, progress, coach } = this.services
    const isCurrent = this.loads.begin()
    this.state = 'loading'
    const asked = this.askServer()
    try {
      const [lesson, told] = await Promise.all([
        learn.loadLesson(this.slug, this.locale),
        inTime(serverPatience, asked),
        progress.load(),
        coach.begin(),
      ])
      if (!isCurrent()) return
      this.open(lesson, told)
      const { play } = this
      // What comes late still holds if nothing was answered since.
      if (!told) asked.then((late) => late && isCurrent() && this.hearLate(late, play)).catch(() => {})
    } catch (error) {
      if (!isCurrent()) return
      console.warn(`Exercises do not open: ${error}`)
      runInAction(() => {
        this.state = 'failed'
      })
    }
  }

  /** Undefined without a network. */
  private async askServer() {
    const { answers, askVerdicts } = this.services
    await answers.retry()
    return askVerdicts(this.slug).catch(orUnheard)
  }

  private open(lesson: LessonContent, told: PracticeVerdicts | undefined) {
    const { completedSegmentIds = [], practiceQuality = {} } = this.services.progress.of(this.slug) ?? {}
    this.lesson = lesson
    this.verdicts = new Map(completedSegmentIds.map((id) => [id, practiceQuality[id] === 'independent']))
    this.take(told ?? this.verdicts)
    this.state = 'ready'
    this.begin(this.unanswered)
  }

  /** Whoever has touched nothing yet goes on where they are by now on another device. */
  private hearLate(told: PracticeVerdicts, opened: StepPlay | undefined) {
    this.take(told)
    const { play, unanswered } = this
    const isTouched = play !== opened || play?.question?.hasBegun || play?.isExplaining || play?.tryPlay
    if (!isTouched && unanswered[0] !== play?.step) this.begin(unanswered)
  }

  /** The exercises from the first one without an answer. */
  private get unanswered(): readonly LessonSegment[] {
    const { segments } = this.lesson!
    const next = segments.findIndex(({ id }) => !this.verdicts.has(id))
    return next < 0 ? [] : segments.slice(next)
  }

  /** What still waits on the device counts more than what the server has heard. */
  private take(told: PracticeVerdicts) {
    const own = this.services.answers.waiting.filter(({ lessonSlug }) => lessonSlug === this.slug)
    this.keep([
      ...told,
      ...own.map(({ segmentKey, path }) => [segmentKey, this.verdicts.get(segmentKey) ?? path.length > 0] as const),
    ])
  }

  private keep(verdicts: Iterable<readonly [string, boolean]>) {
    const { progress } = this.services
    const { segments } = this.lesson!
    // The lesson may have had other exercises once.
    this.verdicts = new Map([...verdicts].filter(([key]) => segments.some(({ id }) => id === key)))
    const { size } = this.verdicts
    const total = segments.length
    progress.save({
      slug: progress.keyOf(this.slug),
      stepIndex: size,
      total,
      completed: size >= total,
      updatedAtMs: Date.now(),
      completedSegmentIds: [...this.verdicts.keys()],
      practiceQuality: Object.fromEntries(
        [...this.verdicts].flatMap(([id, isRight]) => (isRight ? [[id, 'independent']] : [])),
      ),
    })
  }

  get language(): ContentLanguage {
    return contentLanguageOf(this.locale)
  }

  get correctCount(): number {
    return [...this.verdicts.values()].filter(Boolean).length
  }

  get mistakes(): readonly LessonSegment[] {
    return this.lesson?.segments.filter(({ id }) => this.verdicts.get(id) === false) ?? []
  }

  // The way through a run

  begin(run: readonly LessonSegment[]): void {
    this.leave()
    this.plays.clear()
    this.run = run
    this.goTo(0)
  }

  /** Beyond the last one the run is over. */
  goTo(index: number): void {
    this.leave()
    this.index = clamp(index, 0, this.run.length)
    const step = this.run[this.index]
    this.play = step && this.playOf(step)
  }

  private playOf(step: LessonSegment): StepPlay {
    const known = this.plays.get(step.id)
    if (known?.question?.isClosed) return known
    const host = { sounds: { play: this.sound }, closed: this.close, mistaken: this.err, acted: () => {} }
    const play = new StepPlay(this.lesson!, step, this.language, host, 'exercise')
    this.plays.set(step.id, play)
    return play
  }

  /** Whoever goes is not spoken to until the page is gone. */
  hush(): void {
    this.stay()
    this.services.coach.hush()
  }

  private leave() {
    this.hush()
    this.play?.end()
    this.play?.clock.reset()
  }

  get isLast(): boolean {
    return this.index >= this.run.length - 1
  }

  next(): void {
    this.goTo(this.index + 1)
  }

  previous(): void {
    this.goTo(this.index - 1)
  }

  // Answers

  private err() {
    void this.count(false)
    this.services.coach.tell('wrongMove', this.play!.step.id)
  }

  private close(isEarned: boolean) {
    void this.count(isEarned)
    if (!isEarned) return
    this.sound('correct')
    const { step, feedbackText } = this.play!
    this.services.coach.tell('answerCorrect', step.id, !feedbackText)
    if (!this.isLast) this.autoNext.after(solvedShown)
  }

  private async count(isRight: boolean) {
    const { step, question } = this.play!
    if (!question) return
    this.keep([...this.verdicts, [step.id, isRight]])
    const isNewest = this.loads.begin()
    const path = (question.position?.moves ?? [])
      .filter(({ color }) => color === question.player)
      .map(({ point }) => point)
    const settled = await this.services.answers.add({ lessonSlug: this.slug, segmentKey: step.id, path })
    if (settled?.answer && isNewest()) runInAction(() => this.take(settled.answer!))
  }

  /** Begins anew: the next answer counts. */
  retry(): void {
    this.stay()
    this.play?.retry()
  }

  /** Shows the answer, and stops when asked again. */
  explain(): void {
    const { play, services } = this
    this.stay()
    if (play?.explain()) services.voice.explain(play)
  }

  private speakAnew() {
    const { play, services } = this
    if (play?.isExplaining) services.voice.explain(play)
  }

  /** Looks at one board of the answer for as long as one likes. */
  showFrame(frame: number): void {
    this.stay()
    this.play?.clock.show(frame)
  }

  toggleTryPlay(): void {
    this.stay()
    this.play?.toggleTryPlay()
  }

  /** Something lies over the exercise: it waits. */
  hold(isHeld: boolean): void {
    this.services.voice.hold(isHeld)
  }

  /** Somebody looks for something else: nothing goes on meanwhile. */
  private stay(): void {
    this.autoNext.clear()
    this.services.voice.stop()
  }

  private sound(effect: SoundEffect) {
    if (!this.isMuted) this.services.sounds.play(effect)
  }

  toggleMuted(): void {
    this.isMuted = !this.isMuted
    this.services.coach.mute(this.isMuted)
    this.services.voice.narrator.setMuted(this.isMuted)
  }
}
