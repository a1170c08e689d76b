import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Plugin } from 'vite'

/** What somebody new sees first. */
const entries = ['src/app/main.tsx', 'src/features/account/sign-in/sign-in-page.tsx']
/** What these open comes once all texts are there: the other pages, and what lies over them. */
const doors = ['src/app/routes/table.ts', 'src/app/late-views.tsx']

const wanted = /l10n\/messages\/\w+\.ts\?first$/
const row = /^ {2}(\w+):[\s\S]*?(?=^ {2}(?:\w+:|\/\/)|^\})/gm

/** Leaves of a language that is asked for with "?first" the texts that the first page can show. */
export function firstTexts(): Plugin {
  return {
    name: 'first-texts',
    apply: 'build',
    enforce: 'pre',
    transform(code, id) {
      return wanted.test(id) ? { code: textsOfFirstPage(code), map: null } : undefined
    },
  }
}

/** A language's file without the rows that nobody can need yet. */
export function textsOfFirstPage(code: string): string {
  words ??= wordsOfFirstPage()
  return code.replace(row, (text, name: string) => (words!.has(name) ? text : ''))
}

let words: ReadonlySet<string> | undefined

/** Every word in the code that can run before another page is there: texts are called by their names. */
function wordsOfFirstPage(): ReadonlySet<string> {
  const { imports } = JSON.parse(readFileSync('package.json', 'utf8')) as { imports: Record<string, string> }
  const fileOf = (from: string, name: string) => {
    const room = Object.keys(imports).find((key) => name.startsWith(key.slice(0, -1)))
    if (room) return path.normalize(imports[room]!.replace('*', name.slice(room.length - 1)))
    return name.startsWith('.') ? path.join(path.dirname(from), name) : undefined
  }
  const words = new Set<string>()
  const seen = new Set<string>()
  const todo = [...entries]
  for (let file = todo.pop(); file; file = todo.pop()) {
    if (seen.has(file) || !/\.tsx?$/.test(file) || file.includes('l10n/messages/') || !existsSync(file)) continue
    seen.add(file)
    const code = readFileSync(file, 'utf8').replace(/^import type [\s\S]*? from .*/gm, '')
    for (const [word] of code.matchAll(/\w+/g)) words.add(word)
    const names = code.matchAll(
      doors.includes(file) ? /^import [^']*'([^']+)'/gm : /(?:from |import |import\(\s*)'([^']+)'/g,
    )
    todo.push(...[...names].flatMap(([, name]) => fileOf(file, name!) ?? []))
  }
  return words
}
