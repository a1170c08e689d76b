import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import { lessonStepsToPlay } from '#features/lessons/content/steps-to-play.ts'
import type { LearnRepository } from '#features/lessons/data/learn-repository.ts'
import type { LessonRunCounts } from '#features/lessons/lesson-complete-dialog.tsx'
import { CoachVisit } from '#features/lessons/puzzles/puzzle-course-coach.ts'
import type { PuzzleSet } from '#features/lessons/puzzles/puzzle-set-player.ts'
import type { SnackBars } from '#ui/kit/overlay/snack-bars.ts'
import type { PathProgress, StepProgress } from './path-progress.ts'
import type { MapStep } from './path-steps.ts'
import { mainLessonProblems, practiceGroupProblems, stepProgressKey } from './step-problems.ts'

export interface PathStepServices {
  readonly progress: PathProgress
  readonly learn: Pick<LearnRepository, 'loadMapLesson' | 'completeOnMap'>
  readonly snackBars: Pick<SnackBars, 'show'>
}

/** One step of the path while it is played: its lesson, or a group of the practice that comes after it. */
export class PathStepSession {
  set: PuzzleSet | undefined
  hasFailed = false
  /** The group that is practised; undefined in the lesson. */
  group: number | undefined
  /** What was begun is not kept, or did not open: it can be tried again. */
  isUnkept = false
  /** Another number each time that something is opened, though it be the same. */
  visit = 0
  /** The step was done, now or before: its practice is open. */
  isDone = false
  completedGroups: ReadonlySet<number> = new Set()
  /** Also those that were left before their end. */
  begunGroups: ReadonlySet<number> = new Set()
  /** How the run that has just ended went, as long as it is looked at. */
  results: LessonRunCounts | undefined

  private readonly owner: string
  private readonly coachVisit = new CoachVisit()
  private keepBeginning: () => Promise<unknown> = async () => {}
  private beginning = Promise.resolve(true)
  private asked: number | undefined
  private readonly own: StepProgress
  private readonly runs = new CurrentRun()

  constructor(
    readonly step: MapStep,
    private readonly locale: AppUiLocale,
    private readonly services: PathStepServices,
    private readonly firstGroup?: number,
  ) {
    this.owner = services.progress.owner
    this.own = services.progress.of(step, locale)
    this.isDone = step.node.state === 'COMPLETED'
    makeAutoObservable<this, 'services' | 'own' | 'owner' | 'locale' | 'coachVisit'>(
      this,
      { services: false, own: false, owner: false, locale: false, step: false, coachVisit: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    void this.open(this.firstGroup)
    return () => this.runs.cancel()
  }

  get groupCount(): number {
    return this.step.node.freePractice?.groupCount ?? 0
  }

  /** The group that is next in turn; the first one again when all are done. */
  get nextGroup(): number {
    const groups = Array.from({ length: this.groupCount }, (_, group) => group)
    return groups.find((group) => !this.completedGroups.has(group)) ?? 0
  }

  get hasNewGroups(): boolean {
    return this.completedGroups.size < this.groupCount
  }

  private get isOwnerHere(): boolean {
    return this.services.progress.owner === this.owner
  }

  async open(group: number | undefined): Promise<void> {
    const { step, own, locale, services } = this
    const isCurrent = this.runs.begin()
    this.hasFailed = false
    this.results = undefined
    this.asked = group
    try {
      if (!(await this.ensureKept())) return
      const [teaching, completed, completedGroups, known] = await Promise.all([
        own.teachingSlug(),
        services.progress.completed(locale),
        own.completedGroups(),
        own.begunGroups(),
      ])
      const isDone = this.isDone || completed.has(step.key)
      if (group !== undefined && !(isDone && group >= 0 && group < this.groupCount)) {
        throw new Error('Practice group is unavailable')
      }
      const slug = group === undefined ? teaching : (step.node.freePractice?.lessonSlug ?? '')
      if (!isCurrent()) return
      const set = this.setOf(slug, group)
      const begunGroups = new Set(group === undefined ? known : [...known, group])
      runInAction(() => {
        Object.assign(this, { set, group, isDone, completedGroups, begunGroups, visit: this.visit + 1 })
        this.keepBeginning = () => (group === undefined ? own.beginTeaching(slug) : own.markGroup(group, 'started'))
        this.beginning = this.keep()
      })
    } catch (error) {
      console.warn(`A step of the path does not open: ${error}`)
      if (!isCurrent()) return
      runInAction(() => {
        this.hasFailed = true
        // What was played before stays.
        if (this.set) this.tellUnkept()
      })
    }
  }

  /** From the menu, once `release` has kept what was played until now. */
  async change(group: number | undefined, release: () => Promise<boolean>): Promise<void> {
    if ((await this.ensureKept()) && (await release())) await this.open(group)
  }

  /** What did not open, or was not kept, is tried once more. */
  async retry(): Promise<void> {
    if (this.hasFailed) await this.open(this.asked)
    else await this.ensureKept()
  }

  /** The next visit goes on with what was begun. Should the device refuse, one can play on and try again. */
  private async keep(): Promise<boolean> {
    try {
      await this.keepBeginning()
      runInAction(() => {
        this.isUnkept = false
      })
      return true
    } catch (error) {
      console.warn(`The beginning of a step is not kept: ${error}`)
      if (this.isOwnerHere) this.tellUnkept()
      return false
    }
  }

  private tellUnkept() {
    this.isUnkept = true
    this.services.snackBars.show('lessonProgressWasntSavedYouCan', () => void this.retry())
  }

  /** Nothing else begins, and nothing ends, before it is kept what was begun. */
  private async ensureKept(): Promise<boolean> {
    const { beginning } = this
    if (!(await beginning) && this.isOwnerHere && beginning === this.beginning) {
      runInAction(() => {
        this.beginning = this.keep()
      })
    }
    return (await this.beginning) && this.isOwnerHere
  }

  private setOf(lessonSlug: string, group: number | undefined): PuzzleSet {
    const { step, own, locale, services } = this
    const { map, node } = step
    const lesson = { courseSlug: map.slug, releaseId: map.releaseId ?? '', nodeKey: node.key, lessonSlug }
    return {
      progressKey: stepProgressKey(own, group, locale, lessonSlug),
      load: () => services.learn.loadMapLesson(lesson, locale),
      steps: (content) =>
        group === undefined
          ? mainLessonProblems(lessonStepsToPlay(content))
          : practiceGroupProblems(content.segments, node.freePractice!, group),
      finished: async (lastStep) => {
        if (!(await this.ensureKept())) throw new Error('Teaching selection could not be saved')
        if (group !== undefined) return this.completeGroup(group)
        await services.learn
          .completeOnMap({ ...lesson, lastStep })
          .catch((error: unknown) => console.warn(`A step of the path is not told: ${error}`))
        await own.endTeaching(lessonSlug)
        await services.progress.complete(step, locale)
        runInAction(() => {
          this.isDone = true
        })
      },
      showResults: (counts) => {
        runInAction(() => {
          this.results = counts
        })
      },
      coachVisit: this.coachVisit,
      isSessionCurrent: () => this.isOwnerHere,
    }
  }

  private async completeGroup(group: number) {
    await this.own.markGroup(group, 'completed')
    runInAction(() => {
      this.completedGroups = new Set([...this.completedGroups, group])
    })
  }

  closeResults(): void {
    this.results = undefined
  }
}
