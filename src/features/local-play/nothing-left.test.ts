import { expect, test } from 'vitest'
import { nothingLeft } from './nothing-left.ts'

test('whoever is left with nothing reads why', () => {
  expect(nothingLeft('black', 0, 7.5)?.en).toMatch(/counts for White/)
  expect(nothingLeft('white', 7.5, 7.5)?.en).toMatch(/counts for Black/)
  expect([nothingLeft('black', 6, 7.5), nothingLeft('white', undefined, 7.5)]).toEqual([undefined, undefined])
})
