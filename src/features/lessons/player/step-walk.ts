import { makeAutoObservable, runInAction } from 'mobx'
import { clamp } from '#core/clamp.ts'
import { CurrentRun } from '#core/current-run.ts'
import type { ContentLanguage, LessonContent, LessonSegment } from '../content/lesson.ts'
import { isInteractive } from '../content/narration-script.ts'
import type { LearningProgressRecord } from '../data/progress.ts'
import type { LessonRunCounts } from '../lesson-complete-dialog.tsx'
import type { LessonHelp } from './lesson-help.ts'
import type { QuestionHost, QuestionPlace, StepQuality } from './lesson-question.ts'
import { StepPlay } from './step-play.ts'

/** What there is to walk through, and how far somebody has come in it. */
interface Way {
  readonly lesson: LessonContent
  readonly steps: readonly LessonSegment[]
  readonly record: LearningProgressRecord | undefined
  /** Whoever was through sees what they have solved. */
  readonly isReview?: boolean | undefined
}

/** How far somebody has come; where it is kept, and whether that is the end, only the host knows. */
export type WalkRecord = Omit<LearningProgressRecord, 'slug' | 'completed'>

interface WalkHost extends QuestionHost {
  keep(record: WalkRecord): void
}

/**
 * The way through the steps of a lesson or of a set of puzzles: which one stands there, and what has become of the others.
 * Where somebody stops, they go on the next time; whoever was through begins anew.
 */
export class StepWalk {
  lesson: LessonContent | undefined
  steps: readonly LessonSegment[] = []
  stepIndex = 0
  /** The step that stands there. */
  play: StepPlay | undefined

  readonly loads = new CurrentRun()
  private hasFailed = false
  private qualities: ReadonlyMap<string, StepQuality> = new Map()
  private passed: ReadonlySet<string> = new Set()

  constructor(
    readonly language: ContentLanguage,
    private readonly host: WalkHost,
    private readonly place?: QuestionPlace,
  ) {
    makeAutoObservable<this, 'host' | 'place'>(
      this,
      { language: false, loads: false, host: false, place: false },
      { autoBind: true, deep: false },
    )
  }

  get state(): 'loading' | 'failed' | 'ready' {
    if (this.play) return 'ready'
    return this.hasFailed ? 'failed' : 'loading'
  }

  get isLastStep(): boolean {
    return this.stepIndex >= this.steps.length - 1
  }

  /** What is read may always be left; a question when it is answered. */
  get canGoOn(): boolean {
    const { play } = this
    return play !== undefined && (!play.question || play.question.isClosed || this.hasPassed(play.step))
  }

  /** Finds the way, and enters it where somebody has stopped. */
  async load(find: () => Promise<Way>, enter: (index: number) => void): Promise<void> {
    const isCurrent = this.loads.begin()
    this.hasFailed = false
    try {
      const way = await find()
      if (isCurrent()) enter(this.open(way))
    } catch (error) {
      if (!isCurrent()) return
      console.warn(`A lesson does not open: ${error}`)
      runInAction(() => {
        this.hasFailed = true
      })
    }
  }

  private open({ lesson, steps, record, isReview }: Way): number {
    if (steps.length === 0) throw new Error('A lesson without steps')
    const saved = record?.completed && !isReview ? undefined : record
    this.lesson = lesson
    this.steps = steps
    this.qualities = new Map(Object.entries(saved?.practiceQuality ?? {}) as [string, StepQuality][])
    this.passed = new Set(saved?.completedSegmentIds)
    return saved && !saved.completed ? this.nearest(saved.stepIndex) : 0
  }

  /** Where there is no such step, the nearest one. */
  nearest(index: number): number {
    return clamp(index, 0, this.steps.length - 1)
  }

  enter(index: number): void {
    this.stepIndex = index
    this.play = new StepPlay(this.lesson!, this.steps[index]!, this.language, this.host, this.place)
    this.save()
  }

  save(): void {
    this.host.keep({
      stepIndex: this.stepIndex,
      total: this.steps.length,
      updatedAtMs: Date.now(),
      completedSegmentIds: [...this.passed],
      practiceQuality: Object.fromEntries(this.qualities),
    })
  }

  /** The first question that nobody has answered yet; -1 where there is none. */
  get openQuestion(): number {
    return this.steps.findIndex((step) => isInteractive(step) && !this.hasPassed(step))
  }

  // What becomes of the steps

  hasPassed({ id }: LessonSegment): boolean {
    return this.passed.has(id)
  }

  /** How a question was first solved counts, but whoever has seen its answer has not found it alone. */
  pass(quality?: StepQuality): void {
    const { id } = this.play!.step
    if (quality) this.note(id, quality)
    this.passed = new Set(this.passed).add(id)
    this.save()
  }

  /** Somebody has had help, whatever becomes of the question. */
  markAssisted(): void {
    this.note(this.play!.step.id, 'assisted')
    this.save()
  }

  private note(id: string, quality: StepQuality) {
    const before = this.qualities.get(id)
    if (this.passed.has(id) || before === 'revealed' || (before === 'assisted' && quality === 'independent')) return
    this.qualities = new Map(this.qualities).set(id, quality)
  }

  /** Only of steps that were passed. */
  get counts(): LessonRunCounts {
    const count = (quality: StepQuality) =>
      this.steps.filter(({ id }) => this.passed.has(id) && this.qualities.get(id) === quality).length
    return { independent: count('independent'), withHints: count('assisted'), revealed: count('revealed') }
  }

  /** Points at a good move, as often as the day allows. */
  async hint(help: Pick<LessonHelp, 'ask'>): Promise<boolean> {
    const { play } = this
    if (!play?.question?.canHint || play.tryPlay) return false
    const isGranted = await help.ask(play.lesson, play.step)
    if (!isGranted || play !== this.play || play.tryPlay) return false
    play.question.showHint()
    return true
  }
}
