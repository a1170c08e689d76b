import { readdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'

const imported = /(?:from|import\()\s*'([^']+)'/g

/** Which subject (a folder of `root`) uses which others, each with one file that does. */
function usesWithin(root: string, alias: string) {
  const uses = new Map<string, Map<string, string>>()
  for (const entry of readdirSync(root, { recursive: true, encoding: 'utf8' })) {
    const [subject, ...rest] = entry.split(path.sep)
    // What sets up tests may use everything.
    if (!rest.length || subject === 'testing' || !/(?<!\.(test|bench))\.tsx?$/.test(entry)) continue
    for (const [, target] of readFileSync(path.join(root, entry), 'utf8').matchAll(imported)) {
      const file = target!.startsWith(alias)
        ? target!.slice(alias.length)
        : target!.startsWith('.')
          ? path.join(path.dirname(entry), target!)
          : ''
      const other = file.includes(path.sep) && file.split(path.sep)[0]
      if (!other || other === '..' || other === subject) continue
      if (!uses.has(subject!)) uses.set(subject!, new Map())
      uses.get(subject!)!.set(other, entry)
    }
  }
  return uses
}

/** The first way found that leads from a subject back to itself. */
function findCircle(uses: ReturnType<typeof usesWithin>): string[] | undefined {
  const done = new Set<string>()
  const follow = (subject: string, way: string[]): string[] | undefined => {
    if (way.includes(subject)) return [...way.slice(way.indexOf(subject)), subject]
    if (done.has(subject)) return undefined
    for (const other of uses.get(subject)?.keys() ?? []) {
      const circle = follow(other, [...way, subject])
      if (circle) return circle
    }
    done.add(subject)
    return undefined
  }
  for (const subject of uses.keys()) {
    const circle = follow(subject, [])
    if (circle) return circle.slice(1).map((to, i) => `${circle[i]} uses ${to} in ${uses.get(circle[i]!)!.get(to)}`)
  }
  return undefined
}

test.each([
  ['src/features', '#features/'],
  ['server', '#server/'],
])('no two subjects of %s use each other, however far around', (root, alias) => {
  expect(findCircle(usesWithin(root, alias))).toBeUndefined()
})
