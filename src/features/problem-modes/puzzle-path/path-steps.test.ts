import { readFileSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import type { KnowledgeMap, KnowledgeMapNode } from '#features/lessons/data/knowledge-map.ts'
import { PathStanding, pathStepsOf } from './path-steps.ts'
import { readPuzzlePathScene } from './scene/scene-file.ts'

const scene = readPuzzlePathScene(JSON.parse(readFileSync('public/assets/puzzle_path/scene/scene.json', 'utf8')))

const node = (key: string, sequence: number, state = 'LOCKED'): KnowledgeMapNode => ({
  key,
  sequence,
  state,
  lessonSlug: key,
  title: key,
  teachingLessonSlugs: [],
  freePractice: undefined,
})
const map = (slug: string, nodes: readonly KnowledgeMapNode[]): KnowledgeMap => ({
  slug,
  releaseId: '1',
  nodes,
  puzzles: [],
})
const many = (slug: string, count: number, state?: string) =>
  map(
    slug,
    Array.from({ length: count }, (_, index) => node(`${slug}${index + 1}`, index + 1, state)),
  )

it('lays all maps along the sixty stones, in their order', () => {
  const steps = pathStepsOf(scene, [map('a', [node('c', 2), node('b', 2), node('d', 1)]), many('e', 72)])
  expect(steps).toHaveLength(60)
  expect(steps.slice(0, 4).map(({ node }) => node.key)).toEqual(['d', 'b', 'c', 'e1'])
  expect(steps[12]!.sceneStep).toMatchObject({ chapter: 'stone', number: 13 })
  expect(steps[0]!.key).toBe('["a","1","d"]')
})

describe('a step', () => {
  const maps = [map('a', [node('one', 1, 'COMPLETED'), node('two', 2, 'AVAILABLE'), node('three', 3), node('four', 4)])]
  const steps = pathStepsOf(scene, maps)
  it.each([
    ['nothing done here', [], ['one', 'two'], 'two'],
    ['a step that the server has not heard of', [steps[1]!.key], ['one', 'two', 'three'], 'three'],
    ['another edition of the map', ['["a","0","two"]'], ['one', 'two'], 'two'],
  ])('opens when all before it are done: %s', (_, completed, open, next) => {
    const standing = new PathStanding(steps, new Set(completed))
    expect(steps.filter(standing.isPlayable).map(({ node }) => node.key)).toEqual(open)
    expect(standing.next?.node.key).toBe(next)
  })

  it('is closed when it is the first one and the server says so', () => {
    expect(new PathStanding(pathStepsOf(scene, [many('a', 3)]), new Set()).next).toBeUndefined()
  })
})

it.each([
  [many('a', 3, 'AVAILABLE'), 'start'],
  [map('a', [node('one', 1, 'COMPLETED'), node('two', 2, 'AVAILABLE')]), 'resume'],
  [many('a', 60, 'COMPLETED'), 'allDone'],
  [map('a', []), undefined],
])('knows what to say to somebody who comes', (published, moment) => {
  const standing = new PathStanding(pathStepsOf(scene, [published]), new Set())
  expect(standing.moment).toBe(moment)
  expect(standing.isJourneyComplete).toBe(moment === 'allDone')
})
