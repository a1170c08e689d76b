import { expect, it } from 'vitest'
import { displayNameFault, mailedCodeFault, newPasswordFault, readMailedCode } from './field-faults.ts'

it.each([
  [newPasswordFault, '1234567', 'passwordMustBeAtLeast8'],
  [newPasswordFault, '围棋定式'.repeat(6), undefined],
  [newPasswordFault, '棋'.repeat(25), 'passwordMustNotExceed72Utf'],
  [displayNameFault, '  ', 'enterADisplayNameWith1'],
  [displayNameFault, '🦊'.repeat(24), undefined],
  [displayNameFault, '🦊'.repeat(25), 'enterADisplayNameWith1'],
  [mailedCodeFault, '012345 ', undefined],
  [mailedCodeFault, '０１２３４５', undefined],
  [mailedCodeFault, '12 3456', 'enterAValidSixDigitCode'],
  [mailedCodeFault, '1234567', 'enterAValidSixDigitCode'],
])('%o finds in %j: %s', (check, value, fault) => {
  expect(check(value)).toBe(fault)
})

it.each(['１２３４５０ ', '١٢٣٤٥٠', '१२३४५०', '𝟏𝟐𝟑𝟒𝟓𝟎', ' 123450'])('reads the code %j', (typed) => {
  expect(readMailedCode(typed)).toBe('123450')
})
