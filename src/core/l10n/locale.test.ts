import { expect, test } from 'vitest'
import { choose, decimal } from './forms.ts'
import { chooseLocale, contentLocaleOf, type LanguageSetting, parseAppUiLocale } from './locale.ts'
import { en } from './messages/en.ts'

test.each<[setting: LanguageSetting, device: string[], locale: string]>([
  ['system', ['zh-TW'], 'zhTw'],
  ['system', ['zh-HK'], 'zhTw'],
  ['system', ['zh-MO'], 'zhTw'],
  ['system', ['zh-Hant-SG'], 'zhTw'],
  ['system', ['zh-CN'], 'zhCn'],
  ['system', ['zh'], 'zhCn'],
  ['system', ['fr-CA', 'ja-JP'], 'ja'],
  ['system', ['fr'], 'en'],
  ['system', [], 'en'],
  ['system', ['C', 'ko-KR'], 'ko'],
  ['ko', ['ja'], 'ko'],
  ['zh_Hant', ['en'], 'zhTw'],
])('the setting %s on a device that speaks %o gives %s', (setting, device, locale) => {
  expect(chooseLocale(setting, device)).toBe(locale)
})

test.each([
  ['zh', 'zhCn'],
  ['zh-Hant-TW', 'zhTw'],
  ['ZH_TW', 'zhTw'],
  ['en-GB', 'en'],
  [' ja_JP ', 'ja'],
])('%s is read as %s', (text, locale) => {
  expect(parseAppUiLocale(text)).toBe(locale)
})

test('an unknown language is refused by name', () => {
  expect(() => parseAppUiLocale('zh-Hans')).toThrow('Unsupported AppLocale: zh-Hans')
})

test('content exists in Chinese and English', () => {
  expect([contentLocaleOf('zhTw'), contentLocaleOf('ja')]).toEqual(['zhCn', 'en'])
})

test('decimals show a point, counts agree, keys find their text', () => {
  expect([7, 6.5, 0.25, -3, 1e21].map(decimal)).toEqual(['7.0', '6.5', '0.25', '-3.0', '1e+21'])
  expect([0, 1, 2].map(en.yourBiggestSwings)).toEqual([
    'Your 0 biggest swings',
    'Your biggest swing',
    'Your 2 biggest swings',
  ])
  expect(en.theAiSuggestsAX('One-Point Jump')).toBe('The AI suggests a one-point jump')
  const texts = { won: 'Won', other: 'Over' }
  expect(['won', 'GameEnd.won', 'toString', 'lost'].map((key) => choose(key, texts))).toEqual([
    'Won',
    'Won',
    'Over',
    'Over',
  ])
})
