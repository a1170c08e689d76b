import { expect, it } from 'vitest'
import { isEmailAddress } from '#core/account-fields.ts'
import { suggestEmailDomain } from './email-address.ts'

it.each([
  ['Mei.Lin+go@Mail.Example.ORG', true],
  ['mei@example', false],
  ['mei@example.', false],
  ['mei@-example.org', false],
  ['mei lin@example.org', false],
  ['mei@example.org\n', false],
  ['@example.org', false],
])('takes %j for an address: %s', (text, isAddress) => {
  expect(isEmailAddress(text)).toBe(isAddress)
})

it.each([
  ['mei@gmail.com', undefined],
  ['mei@GMAIL.com', undefined],
  ['mei@gmial.com', 'gmail.com'],
  ['mei@gmai.com', 'gmail.com'],
  ['mei@hotmeil.con', 'hotmail.com'],
  ['mei@gmeil.con', 'gmail.com'],
  ['mei@gneil.con', undefined],
  ['mei@136.com', '163.com'],
  ['mei@', undefined],
  ['@gmial.com', undefined],
  ['mei', undefined],
])('suggests for %s the domain %s', (email, domain) => {
  expect(suggestEmailDomain(email)).toBe(domain)
})
