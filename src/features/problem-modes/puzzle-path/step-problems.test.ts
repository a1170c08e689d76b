import { expect, it } from 'vitest'
import { mainLessonProblems, outcomeOf, practiceGroupOrder, practiceGroupProblems } from './step-problems.ts'

const problems = Array.from({ length: 12 }, (_, index) => ({ id: index + 1, question: {} }))
const items: readonly { readonly id: number; readonly question?: object }[] = [{ id: 0 }, ...problems]

it('plays the problems of a lesson, or all of one that has none', () => {
  expect(mainLessonProblems(items)).toEqual(problems)
  expect(mainLessonProblems(items.slice(0, 1))).toEqual([{ id: 0 }])
})

it('cuts practice into whole groups only', () => {
  const third = practiceGroupProblems(items, { groupSize: 4, groupCount: 3 }, 2)
  expect(third.map(({ id }) => id)).toEqual([9, 10, 11, 12])
  expect(() => practiceGroupProblems(items, { groupSize: 4, groupCount: 4 }, 0)).toThrow('incomplete')
})

it('offers the groups first that are new', () => {
  expect(practiceGroupOrder(4, new Set([0, 2]))).toEqual([1, 3, 0, 2])
})

it.each([
  [0, 0, 0, 'other'],
  [3, 0, 0, 'allIndependent'],
  [2, 1, 0, 'withHints'],
  [0, 1, 1, 'reviewRevealed'],
])('of %i found alone, %i with hints and %i shown it says: %s', (independent, withHints, revealed, outcome) => {
  expect(outcomeOf({ independent, withHints, revealed })).toBe(outcome)
})
