import { readdirSync, readFileSync } from 'node:fs'

/**
 * Finds what the app shows, by words in any language or by the id of a text, the shortest first, and tells the line to
 * change: `npm run text -- resign`.
 */
const wanted = process.argv.slice(2).join(' ').toLowerCase()
const rooms = ['src', 'server', 'tools/speech', 'tools/lessons', 'tools/joseki', 'content/legal', 'content/featured']
const most = 40

interface Text {
  readonly id?: string | undefined
  readonly text: string
  readonly index: number
}

/** With the name that stands before it, if there is one. */
const literal = /(?:(\w+): *(?:\([^)]*\) *=>)?\s*)?(["'`])((?:\\.|(?!\2)[^\\\n])*)\2/g
const chinese = /\p{Script=Han}/u

/** What coaches say, and rows with a text in each language. */
const spokenRow = /^(?:mia|ethan|spark|atlas) .+|.+ \| .+/gm

/** Files of the app that hold texts have Chinese ones too. */
function textsIn(file: string, content: string): readonly Text[] {
  if (/\.(txt|md)$/.test(file)) {
    const row = file.startsWith('tools/') ? spokenRow : /.+/g
    return [...content.matchAll(row)].map(({ 0: text, index }) => ({ text, index }))
  }
  if (!file.includes('l10n/messages/') && !chinese.test(content)) return []
  return [...content.matchAll(literal)].map(({ 0: all, 1: id, 3: text = '', index }) => ({
    id: file.includes('l10n/messages/') ? id : undefined,
    text,
    index: index + all.length - text.length,
  }))
}

const files = rooms.flatMap((room) =>
  readdirSync(room, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.(tsx?|txt|md|json)$/.test(name) && !/test|fixtures|\bdev\b|README|plan\.md/.test(name))
    .map((name) => `${room}/${name}`),
)
const found = files.flatMap((file) => {
  const content = readFileSync(file, 'utf8')
  return (
    textsIn(file, content)
      // An id is found once, with its English text.
      .filter(({ id, text }) =>
        [file.endsWith('/en.ts') ? id : '', text].some((words = '') => words.toLowerCase().includes(wanted)),
      )
      .map(({ id, text, index }) => ({
        place: `${file}:${content.slice(0, index).split('\n').length}`,
        text: [id, text.replace(/\s+/g, ' ')].filter((part) => part).join('  '),
      }))
  )
})
found.sort((a, b) => a.text.length - b.text.length)
for (const { place, text } of found.slice(0, most)) console.log(`${place}  ${text}`)
if (found.length === 0) console.log('No text has that.')
if (found.length > most) console.log(`… and ${found.length - most} more`)
