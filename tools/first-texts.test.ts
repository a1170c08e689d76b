import { readFileSync } from 'node:fs'
import { expect, it } from 'vitest'
import { textsOfFirstPage } from './first-texts.ts'

it.each(['en', 'ja', 'ko', 'zh', 'zhHant'])('leaves of "%s" what the first page says, and little more', (language) => {
  const all = readFileSync(`src/core/l10n/messages/${language}.ts`, 'utf8')
  const first = textsOfFirstPage(all)
  const has = (id: string) => new RegExp(`^ {2}${id}:`, 'm').test(first)
  // The button itself, what a failed request says, and what the dialogs over it need.
  for (const id of ['signIn', 'continueAsGuest', 'cantConnectCheckYourConnectionAnd', 'cancel']) {
    expect([id, has(id)]).toEqual([id, true])
  }
  expect(has('recommendedBoardX')).toBe(false)
  expect(first.length).toBeLessThan(all.length / 3)
  expect(first.trimEnd().endsWith('}')).toBe(true)
})
