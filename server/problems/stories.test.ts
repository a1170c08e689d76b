import { expect, test } from 'vitest'
import { appUiLocales } from '#core/l10n/locale.ts'
import { problemContentFields } from '#core/problems/move-graph.ts'
import { allProblems, findProblem, problemsOf } from './body.ts'
import { handedOut } from './document.ts'
import { tellStory } from './stories.ts'

const told = allProblems().filter(({ story }) => story)
const moods = [...new Set(told.map(({ story }) => story!))]

test.each(moods)('no sentence of %s comes back within ten problems, in any language', (mood) => {
  const problem = told.find(({ story }) => story === mood)!
  for (const locale of Object.keys(appUiLocales) as (keyof typeof appUiLocales)[]) {
    for (let first = 0; first < 30; first++) {
      const sentences = Array.from({ length: 10 }, (_, index) => tellStory(problem, first + index, locale))
      const said = sentences.filter((sentence) => sentence !== undefined)
      expect(said).toHaveLength(5)
      expect(new Set(said).size).toBe(5)
      expect(said.join()).not.toMatch(/[{}]/)
    }
  }
})

test('the stone of a story is marked, however the board lies', () => {
  expect(problemContentFields).toContain('lastMove')
  for (const problem of told.filter((_, index) => index % 40 === 0)) {
    for (const ordinal of [0, 3, 6]) {
      const { lastMove, initialStones, playerToMove } = handedOut(problem, ordinal)
      const stone = initialStones.find(({ column, row }) => column === lastMove!.column && row === lastMove!.row)
      expect(stone?.color, problem.id).toBe(playerToMove === 'black' ? 'white' : 'black')
    }
  }
})

test('a withdrawn problem stays for those who have it among their mistakes', () => {
  expect(findProblem('16k-147')).toBeDefined()
  expect(problemsOf('16k').has('16k-147')).toBe(false)
})
