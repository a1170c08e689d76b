import { expect, it } from 'vitest'
import { isEasyPassword } from './fields.ts'

it.each([
  ['Password', true],
  ['12345678', true],
  ['        ', true],
  ['abababab', true],
  ['Kaloran1', true],
  ['mei.lin.go', true],
  ['mei.lin.go@example.org', true],
  ['围棋是我最爱的游戏', false],
  [' 234567 ', false],
  ['play-go-today', false],
])('the password %j is easy to guess: %s', (password, isEasy) => {
  expect(isEasyPassword(password, 'Mei.Lin.Go@example.org')).toBe(isEasy)
})
