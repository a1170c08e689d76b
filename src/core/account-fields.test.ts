import { expect, it } from 'vitest'
import { isDisplayName, passwordFault } from './account-fields.ts'

it.each([
  ['Sora', true],
  ['이 서연', true],
  ['山田　太郎', true],
  ['Đặng Nguyễn', true],
  ['หมื่น', true],
  ['👩🏽‍🚀 Mei ❤️', true],
  ['👨‍👩‍👧‍👦', true],
  ['🏳️‍🌈', true],
  ['🦊'.repeat(24), true],
  ['🦊'.repeat(25), false],
  ['ကျော်', true],
  ['ဖြိုး', true],
  ['སྒྲོལ་མ', true],
  ['ශ්\u200Dරී', true],
  ['मोहन\u094D\u200Dया', true],
  ['علی\u200Cرضا', true],
  ['葛\u{E0100}城', true],
  ['Олена', true],
  ['Олена Go', true],
  ['Mei美怡さん', true],
  ['Σοφία-Anna', true],
  ['Sоra', false], // The o is Cyrillic.
  ['Αnna', false], // The first A is Greek.
  ['   ', false],
  ['\u202EaroS', false],
  ['\u200B', false],
  ['So\u200Dra', false],
  ['ශ\u200Dරී', false],
  ['علی\u200C', false],
  ['So\u{E0100}ra', false],
  ['\u3164', false],
  ['\u2800\u2800', false],
  ['\u0301', false],
  [`a${'\u0301'.repeat(23)}`, false],
  [`ก${'\u0E47'.repeat(3)}`, false],
  [`က${'\u102D'.repeat(5)}`, false],
  ['So\nra', false],
  ['So\u2028ra', false],
])('%j can be a name: %s', (name, isOne) => {
  expect(isDisplayName(name)).toBe(isOne)
})

it.each([
  ['seven77', 'PASSWORD_TOO_SHORT'],
  ['棋'.repeat(25), 'PASSWORD_TOO_LONG'],
  ['12345678', undefined],
  ['        ', undefined],
  ['围棋是我最爱的游戏', undefined],
  [' 234567 ', undefined],
  ['play-go-today', undefined],
])('finds in the password %j: %s', (password, fault) => {
  expect(passwordFault(password)).toBe(fault)
})
