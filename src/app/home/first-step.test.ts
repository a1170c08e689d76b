import { expect, it } from 'vitest'
import { courseIn } from '#server/lessons/content.ts'
import { firstLessons, nextFirstStep } from './first-step.ts'

it.each([
  ['somebody new', 0, false, 'lesson'],
  ['who does not know yet how a game ends', firstLessons - 1, false, 'lesson'],
  ['who knows it', firstLessons, false, 'game'],
  ['who wins without lessons', 0, true, undefined],
])('leads %s on', (_, lessons, hasWon, step) => {
  expect(nextFirstStep({ lessons, hasWon })).toBe(step)
})

it('the first lessons end with the last moves of a game', () => {
  const first = courseIn('en').lessons.slice(0, firstLessons)
  expect(first.at(-1)?.slug).toBe('forest-12')
  expect(first.filter(({ structure }) => structure.role === 'ACTIVITY')).toHaveLength(1)
})
