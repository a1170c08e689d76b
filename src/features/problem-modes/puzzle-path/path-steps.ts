import type { KnowledgeMap, KnowledgeMapNode } from '#features/lessons/data/knowledge-map.ts'
import { allSceneSteps } from './scene/places.ts'
import type { PuzzlePathScene, SceneStep } from './scene/scene-file.ts'

export const stepsInChapter = 12
export const stepsOfJourney = 60

/** A step of a published map. */
export interface MapStep {
  /** The same step of another edition of the map is another one. */
  readonly key: string
  readonly map: KnowledgeMap
  readonly node: KnowledgeMapNode
}

/** It lies on the path, on the stone where it is drawn. */
export interface PathStep extends MapStep {
  readonly sceneStep: SceneStep
}

const mapStep = (map: KnowledgeMap, node: KnowledgeMapNode): MapStep => ({
  key: JSON.stringify([map.slug, map.releaseId ?? '', node.key]),
  map,
  node,
})

export function findMapStep(maps: readonly KnowledgeMap[], slug: string, nodeKey: string): MapStep | undefined {
  const map = maps.find((map) => map.slug === slug)
  const node = map?.nodes.find(({ key }) => key === nodeKey)
  return map && node && mapStep(map, node)
}

/** Where a step is played. */
export const mapStepRoute = ({ map, node }: MapStep, group?: number): string => {
  const address = `/puzzle-path/${encodeURIComponent(map.slug)}/${encodeURIComponent(node.key)}`
  return group === undefined ? address : `${address}?group=${group}`
}

/** All maps, one after another, along the stones of the scene. */
export function pathStepsOf(scene: PuzzlePathScene, maps: readonly KnowledgeMap[]): readonly PathStep[] {
  const stones = allSceneSteps(scene).slice(0, stepsOfJourney)
  const inOrder = (a: KnowledgeMapNode, b: KnowledgeMapNode) => a.sequence - b.sequence || (a.key < b.key ? -1 : 1)
  const steps = maps.flatMap((map) => map.nodes.toSorted(inOrder).map((node) => mapStep(map, node)))
  return steps.slice(0, stones.length).map((step, index) => ({ ...step, sceneStep: stones[index]! }))
}

/** The lessons that take turns on a step. */
export const teachingSlugsOf = ({ teachingLessonSlugs, lessonSlug }: KnowledgeMapNode): readonly string[] =>
  teachingLessonSlugs.length > 0 ? teachingLessonSlugs : [lessonSlug]

/** Where somebody stands on the path, by what the server knows of them and what this device has seen. */
export class PathStanding {
  private readonly playable: ReadonlySet<string>

  constructor(
    readonly steps: readonly PathStep[],
    private readonly completed: ReadonlySet<string>,
  ) {
    this.playable = new Set(steps.filter((step) => this.opens(step)).map(({ key }) => key))
  }

  readonly isDone = ({ key, node }: PathStep): boolean => node.state === 'COMPLETED' || this.completed.has(key)

  readonly isPlayable = ({ key }: PathStep): boolean => this.playable.has(key)

  /** A step that the server still takes for closed opens as soon as all before it are done: it may not have heard yet. */
  private opens(step: PathStep): boolean {
    const { map, node } = step
    if (['AVAILABLE', 'IN_PROGRESS'].includes(node.state ?? '') || this.isDone(step)) return true
    if (node.state !== 'LOCKED') return false
    const before = this.steps.filter((other) => other.map === map && other.node.sequence < node.sequence)
    return before.length > 0 && before.every(this.isDone)
  }

  get next(): PathStep | undefined {
    return this.steps.find((step) => this.isPlayable(step) && !this.isDone(step))
  }

  get lastDone(): PathStep | undefined {
    return this.steps.findLast(this.isDone)
  }

  get doneSteps(): number {
    return this.steps.filter(this.isDone).length
  }

  doneIn(chapter: string): number {
    return this.steps.filter((step) => step.sceneStep.chapter === chapter && this.isDone(step)).length
  }

  get isJourneyComplete(): boolean {
    return this.steps.length === stepsOfJourney && this.doneSteps === stepsOfJourney
  }

  /** What there is to say to somebody who comes here. */
  get moment(): 'start' | 'resume' | 'allDone' | undefined {
    const { doneSteps, steps } = this
    if (steps.length > 0 && doneSteps === steps.length) return 'allDone'
    if (!this.next) return undefined
    return doneSteps > 0 ? 'resume' : 'start'
  }
}
