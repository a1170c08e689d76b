import { makeAutoObservable, reaction, runInAction } from 'mobx'
import { Alarm, inTime } from '#core/alarm.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'
import type { SoundEffect } from '#core/platform/sound-effects.ts'
import { contentLanguageOf, isBattle, textIn } from '../content/lesson.ts'
import { buildNarrationScript, type NarrationTrack } from '../content/narration-script.ts'
import { lessonStepsToPlay } from '../content/steps-to-play.ts'
import type { CourseLesson, LessonCompletion } from '../data/course.ts'
import { type LearnRepository, lessonRoute, lessonRouteFor } from '../data/learn-repository.ts'
import type { LearningProgressStore } from '../data/progress.ts'
import { AutoNext } from './auto-next.ts'
import { lessonReadingTime } from './coach-pages.ts'
import type { LessonCoach } from './lesson-coach-remarks.ts'
import type { LessonHelp } from './lesson-help.ts'
import type { QuestionVoice } from './question-voice.ts'
import type { StepPlay } from './step-play.ts'
import { StepWalk, type WalkRecord } from './step-walk.ts'

/** What follows by itself waits at least so long. */
const leastPause = 800
/** Between two moves that are shown while somebody speaks. */
const moveTime = 700
/** The coach may finish a remark. */
const speechPatience = 15_000
const celebrationTime = 1200
const nudgeAfter = 30_000
/** What the server says to a finished lesson belongs to its end. Whoever waits for it longer sees the end before. */
const answerPatience = 500

export interface LessonSounds {
  play(effect: SoundEffect): unknown
  prewarm(...effects: readonly SoundEffect[]): unknown
}

export interface LessonPlayerServices {
  readonly learn: Pick<LearnRepository, 'loadLesson' | 'loadCourse' | 'prepareLesson' | 'complete'>
  readonly progress: Pick<LearningProgressStore, 'load' | 'of' | 'keyOf' | 'save' | 'flush'>
  readonly voice: QuestionVoice
  readonly sounds: LessonSounds
  readonly coach: Pick<LessonCoach, 'begin' | 'fit' | 'start' | 'tell' | 'isSpeaking' | 'hush' | 'endReminder' | 'mute'>
  readonly help: Pick<LessonHelp, 'ask'>
  readonly lifecycle: Lifecycle
  readonly say: (what: Sayable) => void
}

/** Who opens a lesson for something else than the usual course. */
export interface LessonHost {
  /** Everything is solved, and is looked at again: nothing goes on by itself. */
  readonly isReview?: boolean | undefined
  /** The lesson belongs to a course where everything is answered and heard. Told at its end, once. */
  readonly finished?: ((lastStep: number) => Promise<void>) | undefined
  /** The end is kept, too. */
  readonly completed?: (() => void) | undefined
}

/** What comes after a lesson. */
export interface Onward {
  readonly next: { readonly path: string; readonly title: string | undefined } | undefined
  /** The lesson's own exercises. */
  readonly practiceSlug: string | undefined
}

/** A lesson from its first step to its last: what is read goes on by itself, what is asked waits for an answer. */
export class LessonPlayer {
  readonly walk: StepWalk
  /** Counts the right answers that the player found. */
  celebrationCount = 0
  isMuted = false
  isFinished = false
  /** The end of the lesson is shown: nothing of it changes any more. */
  isEndShown = false
  /** What the server has said to its end. */
  completion: LessonCompletion | undefined

  private lessons: readonly CourseLesson[] = []
  /** What should be heard here has no recording, or it doesn't come. */
  isVoiceMissing = false

  private isTold = false
  private isNudged = false
  /** What follows by itself belongs to one step, and ends with it. */
  readonly autoNext = new AutoNext(
    () => this.next(),
    (waited) => {
      const { coach, voice } = this.services
      return !voice.isAttended || (coach.isSpeaking && waited < speechPatience)
    },
  )
  private readonly nudgeAlarm = new Alarm()

  constructor(
    readonly slug: string,
    readonly locale: AppUiLocale,
    private readonly services: LessonPlayerServices,
    private readonly host: LessonHost = {},
  ) {
    makeAutoObservable<this, 'services' | 'host'>(
      this,
      { slug: false, locale: false, walk: false, services: false, host: false },
      { autoBind: true, deep: false },
    )
    const sounds = { play: this.sound }
    const answers = { closed: this.endQuestion, mistaken: this.comfort, acted: this.act }
    this.walk = new StepWalk(contentLanguageOf(locale), { sounds, ...answers, keep: this.keep }, 'lesson')
  }

  start() {
    const { lifecycle, voice, coach, sounds, progress } = this.services
    void this.load()
    sounds.prewarm('stonePlace', 'capture', 'correct', 'wrong')
    const stops = [
      coach.start(),
      voice.start(this.speakAnew),
      lifecycle.listen(this.followSight),
      reaction(() => this.play?.question?.hasBegun, this.waitForMove),
      reaction(
        () => this.spoken,
        (spoken) => spoken !== undefined && this.play?.clock.follow(spoken),
      ),
      reaction(
        () => this.play?.isExplained,
        (isExplained) => isExplained && voice.explain(this.play!),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
      this.walk.loads.cancel()
      this.leaveStep()
      void progress.flush().catch(() => {})
    }
  }

  get play(): StepPlay | undefined {
    return this.walk.play
  }

  get canAdvance(): boolean {
    return !this.isFinished && this.walk.canGoOn
  }

  /** Found at the first try and without help. */
  get isCleanSolve(): boolean {
    const { question } = this.play ?? {}
    return Boolean(question?.isEarned && !question.hasErred && question.quality === 'independent')
  }

  // Loading

  async load(): Promise<void> {
    const { learn, progress, coach } = this.services
    const find = async () => {
      const [lesson] = await Promise.all([learn.loadLesson(this.slug, this.locale), progress.load(), coach.begin()])
      await coach.fit(lesson)
      const steps = this.host.finished ? lesson.segments : lessonStepsToPlay(lesson)
      return { lesson, steps, record: progress.of(this.slug), isReview: this.host.isReview }
    }
    await this.walk.load(find, this.begin)
  }

  private begin(first: number) {
    this.services.coach.tell('lessonStarted', this.slug)
    this.enter(first)
    void this.lookOnward()
  }

  /** Finds out what comes next, so that nobody waits for it at the end. */
  private async lookOnward() {
    const { learn } = this.services
    const course = await learn.loadCourse(this.locale, '').catch(() => undefined)
    if (!course) return
    runInAction(() => {
      this.lessons = course.lessons
    })
    const next = lessonAfter(course.lessons, this.slug)
    if (next?.structure?.role === 'teaching') await learn.prepareLesson(next.slug, this.locale)
  }

  get onward(): Onward {
    return onwardIn(this.lessons, this.slug, this.completion)
  }

  // Steps

  private enter(index: number) {
    this.leaveStep()
    this.isNudged = false
    this.walk.enter(index)
    this.services.coach.tell('segmentStarted', this.play!.step.id)
    this.narrate()
    this.waitForMove()
  }

  private leaveStep() {
    this.autoNext.clear()
    this.nudgeAlarm.clear()
    this.services.voice.stop()
    this.services.coach.hush()
    this.play?.end()
  }

  goTo(index: number): void {
    const { state, stepIndex, nearest } = this.walk
    const target = nearest(index)
    if (state === 'ready' && !this.isFinished && target !== stepIndex) this.enter(target)
  }

  previous(): void {
    this.goTo(this.walk.stepIndex - 1)
  }

  next(): void {
    const { walk } = this
    if (!this.canAdvance) return
    if (!walk.play!.isQuestion) walk.pass()
    if (walk.isLastStep) void this.finish()
    else this.enter(walk.stepIndex + 1)
  }

  private keep(record: WalkRecord) {
    const { progress } = this.services
    // A finished lesson stays finished, however often it is played again.
    const completed = this.isFinished || progress.of(this.slug)?.completed === true
    progress.save({ ...record, slug: progress.keyOf(this.slug), completed })
  }

  async finish(): Promise<void> {
    if (this.host.finished) return this.finishForHost(this.host.finished)
    const { progress, learn, coach } = this.services
    this.leaveStep()
    this.isFinished = true
    const save = () => {
      this.walk.save()
      void progress.flush().catch((error: unknown) => console.warn(`${error}`))
    }
    const isHere = this.walk.loads.begin()
    const hear = (completion: LessonCompletion | undefined) => {
      if (!completion || !isHere()) return
      runInAction(() => {
        this.completion = completion
      })
      coach.tell('lessonCompleted', this.slug, true)
    }
    const told = learn.complete({ slug: this.slug, lastStep: this.walk.steps.length - 1 }, save)
    const heard = told.then(hear).catch((error: unknown) => {
      console.warn(`A finished lesson is not told: ${error}`)
      save()
    })
    await inTime(answerPatience, heard)
    runInAction(() => {
      this.isEndShown = true
    })
  }

  /** What is still open comes first. */
  private async finishForHost(finished: (lastStep: number) => Promise<void>) {
    const { openQuestion, steps } = this.walk
    if (openQuestion >= 0) return this.goTo(openQuestion)
    this.leaveStep()
    this.isFinished = true
    try {
      if (!this.isTold) await finished(steps.length - 1)
      this.isTold = true
      this.walk.save()
      await this.services.progress.flush()
      this.host.completed?.()
    } catch (error) {
      console.warn(`A finished lesson is not kept: ${error}`)
      this.services.say('couldNotSaveYourLearningProgress')
      runInAction(() => {
        this.isFinished = false
      })
    }
  }

  // What is read

  /** What is read is read out, and then the lesson goes on. */
  private narrate() {
    const { play, language } = this.walk
    if (!play || play.isQuestion) return
    const { voice, coach } = this.services
    const { lesson, step, clock } = play
    const { isMuted: muted, host } = this
    const courseFlow = host.finished !== undefined
    coach.hush()
    const { tracks, incomplete } = buildNarrationScript(lesson, step, { ...voice.telling, muted, courseFlow })
    clock.play(step.boardSequence)
    this.isVoiceMissing = incomplete
    if (incomplete) return voice.stop()
    const lines: readonly Pick<NarrationTrack, 'url' | 'text' | 'frameIndex'>[] =
      tracks.length > 0 ? tracks.map(withMoves) : [{ url: '', text: textIn(step.body, language) }]
    voice.say(lines, {
      onLine: (line) => {
        const { frameIndex } = lines[line]!
        if (frameIndex !== undefined) clock.lead(frameIndex)
      },
      onEnd: () => {
        clock.follow(1)
        if (!host.isReview && !this.isVoiceMissing) this.autoNext.after(Math.max(clock.remaining, leastPause))
      },
      ...(courseFlow && { onFailure: this.missVoice }),
    })
  }

  private missVoice() {
    this.isVoiceMissing = true
  }

  private speakAnew() {
    const { play } = this
    // A coach may be chosen on a page that was opened from the end.
    if (this.isFinished) return
    if (!play?.isQuestion) this.replay()
    else if (play.isExplaining && !play.tryPlay) this.services.voice.explain(play)
  }

  /** How far the line that is read has come, from 0 to 1; undefined while nothing is read. */
  get spoken(): number | undefined {
    return this.services.voice.narrator.progress
  }

  /** Something is being read, aloud or not. */
  get isTelling(): boolean {
    return this.services.voice.narrator.state !== 'idle'
  }

  /** The voice that reads the lesson out is heard. */
  get isTalking(): boolean {
    return this.services.voice.narrator.isHeard
  }

  /** From the first board on. */
  replay(): void {
    this.autoNext.clear()
    this.narrate()
  }

  /** Looks at one of the boards for as long as one likes. */
  showFrame(frame: number): void {
    const { play } = this
    if (!play || play.isQuestion || !play.step.boardSequence?.frames[frame]) return
    this.stayHere()
    play.clock.stop()
    play.clock.show(frame)
  }

  private stayHere() {
    this.services.voice.stop()
    this.autoNext.clear()
  }

  private sound(effect: SoundEffect) {
    if (!this.isMuted) this.services.sounds.play(effect)
  }

  toggleMuted(): void {
    this.isMuted = !this.isMuted
    this.services.voice.narrator.setMuted(this.isMuted)
    this.services.coach.mute(this.isMuted)
  }

  // What is asked

  private act() {
    this.isNudged = false
    this.services.coach.endReminder()
    this.play?.clock.reset()
    this.waitForMove()
  }

  private comfort() {
    const { play, services } = this
    if (play) services.coach.tell('wrongMove', play.step.id, !play.feedbackText)
  }

  private endQuestion(isEarned: boolean) {
    const { play } = this
    if (!play?.question) return
    this.walk.pass(play.question.quality)
    if (!isEarned) return
    const { coach } = this.services
    this.sound('correct')
    this.celebrationCount += 1
    coach.tell('answerCorrect', play.step.id, !play.feedbackText)
    // What there is to say about the solved position is read at one's own pace.
    if (play.remark.length > 0 || this.host.isReview) return
    this.autoNext.after(Math.max(celebrationTime, lessonReadingTime(play.feedbackText)))
  }

  retry(): void {
    this.stayHere()
    this.play?.retry()
    this.waitForMove()
  }

  async hint(): Promise<void> {
    await this.walk.hint(this.services.help)
  }

  /** Plays the answer, and stops when asked again. */
  explain(): void {
    const { play } = this
    this.stayHere()
    // A single board is the last one, where its words are said anyway.
    if (play?.explain() && !play.isExplained) this.services.voice.explain(play)
  }

  toggleTryPlay(): void {
    const { play } = this
    this.stayHere()
    play?.toggleTryPlay()
    if (play) this.services.voice.goOn(play)
  }

  // Waiting

  /** Somebody who does nothing for a while gets a word. */
  private waitForMove() {
    this.nudgeAlarm.clear()
    const { question } = this.play ?? {}
    const isSeen = this.host.isReview && this.play && this.walk.hasPassed(this.play.step)
    const isAsked = question && !question.isClosed && !isSeen && !isBattle(this.play!.step)
    if (isAsked && !this.isNudged) this.nudgeAlarm.set(nudgeAfter, this.nudge)
  }

  private nudge() {
    const { coach, voice, lifecycle } = this.services
    const { play } = this
    if (!play?.question || play.question.isClosed || this.isNudged || lifecycle.state !== 'resumed') return
    if (coach.isSpeaking || voice.isHeld || play.tryPlay) return this.nudgeAlarm.set(1000, this.nudge)
    this.isNudged = true
    coach.tell('interactionIdle', play.step.id, true)
  }

  /** Whoever goes is not spoken to until the page is gone. */
  hush(): void {
    this.stayHere()
    this.services.coach.hush()
  }

  /** Something lies over the lesson: it waits. */
  hold(isHeld: boolean): void {
    this.services.voice.hold(isHeld)
    this.followSight()
  }

  private followSight() {
    const { lifecycle, progress } = this.services
    if (lifecycle.state === 'resumed') {
      this.waitForMove()
      return
    }
    this.nudgeAlarm.clear()
    void progress.flush().catch(() => {})
  }
}

/** A text stands there until all moves that lead to its board were seen. */
function withMoves(track: NarrationTrack, line: number, tracks: readonly NarrationTrack[]) {
  const boards = (track.frameIndex ?? 0) - (tracks[line - 1]?.frameIndex ?? -1)
  return boards > 1 ? { ...track, least: boards * moveTime } : track
}

/** The next lesson of a course. */
function lessonAfter(lessons: readonly CourseLesson[], slug: string): CourseLesson | undefined {
  const at = lessons.findIndex((lesson) => lesson.slug === slug)
  return at < 0 ? undefined : lessons.slice(at + 1).find(({ structure }) => structure?.role !== 'practice')
}

/** Where it goes on: as the server says, else in the order of the course. */
export function onwardIn(lessons: readonly CourseLesson[], slug: string, told?: LessonCompletion): Onward {
  const find = (wanted: string | undefined) => lessons.find((lesson) => lesson.slug === wanted)
  const next = told ? find(told.nextSlug) : lessonAfter(lessons, slug)
  const unknown = told?.nextSlug && { path: lessonRoute('play', told.nextSlug), title: told.nextSlug }
  return {
    next: next ? { path: lessonRouteFor(next), title: next.title } : unknown || undefined,
    practiceSlug: find(slug)?.structure?.practice?.lessonSlug || undefined,
  }
}
