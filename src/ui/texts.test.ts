import { expect, it } from 'vitest'
import { languageOf } from './texts.ts'

it.each([
  ['Only D9 works here.', 'en'],
  ['D9のほうがいい手です。', undefined],
  ['더 좋은 수: D8', undefined],
  ['Kaloran 是你的教练', undefined],
  ['D9', undefined],
  ['', undefined],
])('knows that "%s" is to be read as %s', (text, language) => {
  expect(languageOf(text)).toBe(language)
})
