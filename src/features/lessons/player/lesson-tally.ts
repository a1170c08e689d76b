import { makeAutoObservable } from 'mobx'
import type { LessonSegment } from '../content/lesson.ts'
import type { LearningProgressRecord } from '../data/progress.ts'
import type { LessonRunCounts } from '../lesson-complete-dialog.tsx'
import type { StepQuality } from './lesson-question.ts'

/** What has become of each step of a lesson. */
export class LessonTally {
  private qualities: ReadonlyMap<string, StepQuality> = new Map()
  private passed: ReadonlySet<string> = new Set()

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  restore(saved: Pick<LearningProgressRecord, 'practiceQuality' | 'completedSegmentIds'> | undefined): void {
    this.qualities = new Map(Object.entries(saved?.practiceQuality ?? {}) as [string, StepQuality][])
    this.passed = new Set(saved?.completedSegmentIds)
  }

  hasPassed({ id }: LessonSegment): boolean {
    return this.passed.has(id)
  }

  qualityOf({ id }: LessonSegment): StepQuality | undefined {
    return this.qualities.get(id)
  }

  /** How a question was first solved counts, but whoever has seen its answer has not found it alone. */
  pass({ id }: LessonSegment, quality?: StepQuality): void {
    if (quality && !this.passed.has(id)) this.note(id, quality)
    this.passed = new Set(this.passed).add(id)
  }

  /** Somebody has had help, whatever becomes of the question. */
  markAssisted({ id }: LessonSegment): void {
    if (!this.passed.has(id)) this.note(id, 'assisted')
  }

  private note(id: string, quality: StepQuality) {
    const before = this.qualities.get(id)
    if (before === 'revealed' || (before === 'assisted' && quality === 'independent')) return
    this.qualities = new Map(this.qualities).set(id, quality)
  }

  /** Only of steps that were passed. */
  countsOf(steps: readonly LessonSegment[]): LessonRunCounts {
    const count = (quality: StepQuality) =>
      steps.filter(({ id }) => this.passed.has(id) && this.qualities.get(id) === quality).length
    return { independent: count('independent'), withHints: count('assisted'), revealed: count('revealed') }
  }

  /** As it is kept on the device. */
  get record(): Pick<LearningProgressRecord, 'practiceQuality' | 'completedSegmentIds'> {
    return { completedSegmentIds: [...this.passed], practiceQuality: Object.fromEntries(this.qualities) }
  }
}
