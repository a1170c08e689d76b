import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from '#core/current-run.ts'
import type { AppUiLocale } from '#core/l10n/locale.ts'
import type { CoachSpeechController } from '#features/coach/speech/speech-controller.ts'
import type { KnowledgeMap } from '#features/lessons/data/knowledge-map.ts'
import type { LearnRepository } from '#features/lessons/data/learn-repository.ts'
import type { LearningProgressStore } from '#features/lessons/data/progress.ts'
import { PathGuide } from './path-guide.ts'
import type { PathProgress } from './path-progress.ts'
import { PathStanding, type PathStep, pathStepsOf, stepsInChapter } from './path-steps.ts'
import { allSceneSteps } from './scene/places.ts'
import { type PuzzlePathScene, readPuzzlePathScene, type SceneStep } from './scene/scene-file.ts'
import { stepProgressKey } from './step-problems.ts'

export interface PuzzlePathServices {
  readonly progress: PathProgress
  readonly lessons: Pick<LearningProgressStore, 'load' | 'get'>
  readonly learn: Pick<LearnRepository, 'prepareLesson'>
  readonly speech: CoachSpeechController
  readonly loadScene: () => Promise<unknown>
}

/** A step that lies open on a page of its own. */
interface OpenedStep {
  readonly step: PathStep
  readonly isPractice: boolean
  readonly wasDone: boolean
  /** The traveller waits there. */
  readonly stone: SceneStep
}

export interface CompletedChapter {
  readonly chapter: string
  readonly isJourney: boolean
}

const noGroups: ReadonlySet<number> = new Set()

/** The way along the path: where the player stands, what they open, and what it comes to. */
export class PuzzlePath {
  scene: PuzzlePathScene | undefined
  maps: readonly KnowledgeMap[] = []
  hasFailed = false
  savedPosition: number | undefined
  /** Another number when a step is newly done: then the traveller walks on. */
  celebrationCount = 0
  celebration: CompletedChapter | undefined
  readonly guide: PathGuide

  private completed: ReadonlySet<string> = new Set()
  private met: ReadonlySet<string> = new Set()
  private begun: ReadonlyMap<string, ReadonlySet<number>> = new Map()
  private opened: OpenedStep | undefined
  private readonly loads = new CurrentRun()
  private readonly looks = new CurrentRun()

  constructor(
    private readonly locale: AppUiLocale,
    private readonly services: PuzzlePathServices,
  ) {
    this.guide = new PathGuide(services.speech, this)
    makeAutoObservable<this, 'services' | 'locale'>(
      this,
      { guide: false, services: false, locale: false },
      { autoBind: true, deep: false },
    )
  }

  start() {
    void this.load()
    const stop = this.guide.start()
    return () => {
      this.loads.cancel()
      this.looks.cancel()
      stop()
    }
  }

  async load(): Promise<void> {
    const { progress, loadScene } = this.services
    const isCurrent = this.loads.begin()
    try {
      const scene = this.scene ?? readPuzzlePathScene(await loadScene())
      const [completed, savedPosition, met] = await Promise.all([
        progress.completed(this.locale),
        progress.position(this.locale),
        progress.metCoaches(this.locale),
      ])
      if (!isCurrent()) return
      runInAction(() => Object.assign(this, { scene, completed, savedPosition, met, hasFailed: false }))
      this.look()
    } catch (error) {
      console.warn(`The path is not to be read: ${error}`)
      if (!isCurrent()) return
      runInAction(() => {
        this.hasFailed = true
      })
    }
  }

  /** The published maps have come, or are others now. */
  setMaps(maps: readonly KnowledgeMap[]): void {
    if (maps === this.maps) return
    this.maps = maps
    this.look()
  }

  /** Everything that follows from where the player stands now. */
  private look() {
    if (!this.isKnown) return
    this.guide.greet()
    void this.findBegunGroups()
    if (!this.opened) void this.prepareLessons()
  }

  get standing(): PathStanding {
    return new PathStanding(this.scene ? pathStepsOf(this.scene, this.maps) : [], this.completed)
  }

  /** A step is being played, or its end is celebrated. */
  get isBusy(): boolean {
    return this.opened !== undefined
  }

  /** Where the traveller stands. */
  get stone(): SceneStep {
    const { next, lastDone } = this.standing
    return this.opened?.stone ?? (next ?? lastDone)?.sceneStep ?? allSceneSteps(this.scene!)[0]!
  }

  groupsBegunOn({ key }: PathStep): ReadonlySet<number> {
    return this.begun.get(key) ?? noGroups
  }

  // What the guide knows of the path

  get isKnown(): boolean {
    return this.scene !== undefined && this.standing.steps.length > 0
  }

  get moment() {
    return this.standing.moment
  }

  hasMet(coach: string): boolean {
    return this.met.has(coach)
  }

  meet(coach: string): void {
    if (this.met.has(coach)) return
    this.met = new Set([...this.met, coach])
    this.services.progress.meetCoach(coach, this.locale).catch(() => {})
  }

  // Steps

  /** Whether the step may be opened now; the page then lays it over the path. */
  open(step: PathStep, isPractice = false): boolean {
    const { standing, stone } = this
    if (this.isBusy || !standing.isPlayable(step)) return false
    this.opened = { step, isPractice, wasDone: standing.isDone(step), stone }
    return true
  }

  /** The player is back on the path. */
  async returned(): Promise<void> {
    const { opened } = this
    if (!this.scene) return this.load()
    const isCurrent = this.loads.begin()
    const completed = await this.services.progress.completed(this.locale).catch(() => this.completed)
    if (!isCurrent()) return
    runInAction(() => {
      this.completed = completed
    })
    if (!opened) return this.look()
    const { standing } = this
    const isDone = standing.isDone(opened.step)
    if (opened.isPractice || opened.wasDone || !isDone) {
      this.goOn()
      this.guide.say(isDone ? 'practice' : 'back')
      return
    }
    const { chapter } = opened.step.sceneStep
    if (standing.doneIn(chapter) < stepsInChapter) return this.walkOn(false)
    runInAction(() => {
      this.celebration = { chapter, isJourney: standing.isJourneyComplete }
    })
  }

  /** Enough celebrated. */
  endCelebration(): void {
    this.celebration = undefined
    this.walkOn(true)
  }

  private walkOn(isChapterComplete: boolean) {
    this.celebrationCount += 1
    this.goOn()
    // After the last chapter there is no other land to look forward to.
    if (this.standing.isJourneyComplete) this.guide.say('allDone')
    else this.guide.praise(isChapterComplete)
  }

  private goOn() {
    this.opened = undefined
    this.look()
    this.guide.waitIdly()
  }

  savePosition(position: number): void {
    this.services.progress.savePosition(position, this.locale).catch(() => {})
  }

  /** What is opened next shall be there before somebody opens it. */
  private async prepareLessons() {
    const { progress, learn } = this.services
    const { next, lastDone } = this.standing
    for (const step of new Set([next, lastDone])) {
      if (!step) continue
      const slug = await progress.of(step, this.locale).teachingSlug()
      if (this.isBusy) return
      await learn.prepareLesson(slug, this.locale)
    }
  }

  private async findBegunGroups() {
    const { progress, lessons } = this.services
    const isCurrent = this.looks.begin()
    await lessons.load().catch(() => {})
    const found = await Promise.all(
      this.standing.steps.map(async (step) => {
        const { groupCount = 0, lessonSlug = '' } = step.node.freePractice ?? {}
        const own = progress.of(step, this.locale)
        const begun = new Set(groupCount > 0 ? await own.begunGroups() : [])
        for (let group = 0; group < groupCount; group++) {
          if (lessons.get(stepProgressKey(own, group, this.locale, lessonSlug))) begun.add(group)
        }
        return [step.key, begun] as const
      }),
    )
    if (!isCurrent()) return
    runInAction(() => {
      this.begun = new Map(found)
    })
  }
}
