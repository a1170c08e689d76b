import { expect, test } from 'vitest'
import { initialOf } from './initial.ts'

test.each([
  ['Honoka', 'H'],
  ['  shin', 's'],
  ['申真谞', '申'],
  ['👩‍🚀 stella', '👩‍🚀'],
  ['𠮷田', '𠮷'],
  ['   ', ''],
  ['', ''],
])('the initial of %j is %j', (name, initial) => {
  expect(initialOf(name)).toBe(initial)
})
