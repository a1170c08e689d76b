import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { en } from './messages/en.ts'
import { ja } from './messages/ja.ts'
import { ko } from './messages/ko.ts'
import { zh } from './messages/zh.ts'
import { zhHant } from './messages/zhHant.ts'
import type { AppLocalizations } from './table.ts'

type Id = keyof AppLocalizations
type Show = (...values: (string | number)[]) => string

const read = (file: string) => readFileSync(new URL(file, import.meta.url), 'utf8')
const source = read('./messages/en.ts')
const tables: Readonly<Record<string, AppLocalizations>> = { ja, ko, zh, zhHant }

/** Texts that were agreed on word for word; a choice by key has one for each. */
const settled = JSON.parse(read('./fixtures/settled-texts.json')) as Record<
  Id,
  Record<string, string | Record<string, string>>
>

/** Names and abbreviations that read the same everywhere. */
const sameInEveryLanguage = [
  'ai',
  'appStore',
  'kaloran',
  'languageEnglish',
  'languageJapanese',
  'languageKorean',
  'languageSimplifiedChinese',
  'languageTraditionalChinese',
  'microsoftStore',
  'ok',
  'ratingCalculatorLine',
  'rd',
]

/** The values of a row, as the English file declares them, with something that can be found again in the text. */
function valuesOf(id: Id) {
  const declared = new RegExp(`\\n  ${id}: \\(([^)]*)\\) =>`).exec(source)?.[1] ?? ''
  return [...declared.matchAll(/(\w+): (string|number)/g)].map(([, name, type], index) => ({
    name: name!,
    value: type === 'number' ? 71_003 + index * 10 : `‹${name}›`,
  }))
}

/** The text as a template, such as "Move {moveNumber}". */
function template(table: AppLocalizations, id: Id): string {
  const text = table[id]
  if (typeof text === 'string') return text
  const values = valuesOf(id)
  return values.reduce(
    (shown, { name, value }) => shown.replaceAll(`${value}.0`, `{${name}}`).replaceAll(`${value}`, `{${name}}`),
    (text as Show)(...values.map(({ value }) => value)),
  )
}

/** The keys of a row that chooses by key. */
function choicesOf(id: Id): readonly string[] {
  const choices = new RegExp(`\\n  ${id}: \\(\\w+: string\\) =>\\s+choose\\(\\w+, \\{(.*?)\\n    \\}\\)`, 's').exec(
    source,
  )?.[1]
  return [...(choices ?? '').matchAll(/^ {6}'?([\w.]+)'?:/gm)].map(([, key]) => key!)
}

/** Everything that a row can say, by name. */
function sayings(table: AppLocalizations, id: Id): readonly (readonly [name: string, text: string])[] {
  const choices = choicesOf(id)
  return choices.length ? choices.map((key) => [`${id}.${key}`, (table[id] as Show)(key)]) : [[id, template(table, id)]]
}

const ids = Object.keys(en) as Id[]
const english = new Map(ids.flatMap((id) => sayings(en, id)))
const valuesIn = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort().join()

test.each(Object.entries(tables))('%s says everything, with the values of the English texts', (_name, table) => {
  const said = ids.flatMap((id) => sayings(table, id))
  const other = said.filter(([name, text]) => valuesIn(text) !== valuesIn(english.get(name)!))
  const untranslated = said.filter(
    ([name, text]) => text === english.get(name) && /[a-z]/i.test(text.replace(/\{\w+\}/g, '')),
  )
  expect(other).toEqual([])
  expect(untranslated.map(([name]) => name).filter((name) => !sameInEveryLanguage.includes(name))).toEqual([])
})

test.each(Object.entries(tables))('%s keeps the settled texts word for word', (language, table) => {
  for (const [id, texts] of Object.entries(settled) as [Id, (typeof settled)[Id]][]) {
    const wanted = texts[language]
    if (typeof wanted === 'string') expect(template(table, id), id).toBe(wanted)
    else expect(Object.fromEntries(sayings(table, id)), id).toMatchObject(prefixed(id, wanted ?? {}))
  }
})

function prefixed(id: string, choices: Readonly<Record<string, string>>) {
  return Object.fromEntries(Object.entries(choices).map(([key, text]) => [`${id}.${key}`, text]))
}
