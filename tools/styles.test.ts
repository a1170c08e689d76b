import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

/** All pages share one space of names, and keep the style sheets of those that were open before. */
test('no two style sheets describe the same class', () => {
  const sheets = new Map<string, string[]>()
  for (const file of readdirSync('src', { recursive: true, encoding: 'utf8' })) {
    if (!file.endsWith('.css')) continue
    const described = readFileSync(path.join('src', file), 'utf8').matchAll(/^ {2}\.([\w-]+) \{/gm)
    for (const name of new Set([...described].map(([, name]) => name!))) {
      sheets.set(name, [...(sheets.get(name) ?? []), file])
    }
  }
  expect([...sheets].filter(([, files]) => files.length > 1)).toEqual([])
})
