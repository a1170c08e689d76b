import { expect, it } from 'vitest'
import { en } from '../l10n/messages/en.ts'
import { sayIn } from '../l10n/say.ts'
import { describeResult, parseResultWinner } from './game-result.ts'

it.each([
  ['B+R', 'black', 'Black wins by resignation'],
  ['w+time', 'white', 'White wins on time'],
  ['B+F', 'black', 'Black wins by forfeit'],
  ['W+3.5', 'white', 'White wins by 3.5'],
  ['B+', 'black', 'Black wins'],
  ['W+9999', 'white', 'White wins'],
  ['Jigo', 'draw', 'Draw'],
  ['Void', undefined, 'Result unknown'],
  ['', undefined, ''],
])('%s is a result for %s', (result, winner, words) => {
  expect(parseResultWinner(result)).toBe(winner)
  expect(sayIn(en, 'en', describeResult(result))).toBe(words)
})
