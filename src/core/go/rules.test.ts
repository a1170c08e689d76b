import { describe, expect, it } from 'vitest'
import { gameRules, gameRulesWireName, parseGameRules, passesEndGame } from './rules.ts'

describe('names of rule sets', () => {
  it.each(gameRules)('read back what was written: %s', (rule) => {
    expect(parseGameRules(gameRulesWireName(rule))).toBe(rule)
  })

  it.each([
    [undefined, 'chinese'],
    ['  ', 'chinese'],
    ['Japanese', 'japanese'],
    [' TROMP_TAYLOR ', 'trompTaylor'],
    ['NZ', 'newZealand'],
    ['ing-sst', 'ing'],
    ['Stone_Scoring', 'ing'],
  ])('%o is %s', (name, rule) => {
    expect(parseGameRules(name)).toBe(rule)
  })

  it('repeats an unknown name as it came', () => {
    expect(() => parseGameRules(' Go ')).toThrowError('Unsupported game rule:  Go ')
  })
})

it.each([
  ['chinese', 1, 'white', false],
  ['chinese', 2, 'white', true],
  ['aga', 2, 'black', false],
  ['aga', 3, 'white', true],
  ['ing', 3, 'white', false],
  ['ing', 4, 'black', true],
] as const)('%s: %i passes in a row, the last by %s, end the game: %s', (rule, passes, color, ends) => {
  expect(passesEndGame(rule, passes, color)).toBe(ends)
})
