import { type Answer, grades, type ProblemBody, problemsOf } from '#server/problems/body.ts'
import { namesIn } from '#server/problems/document.ts'

// Prints a random sheet of problems for a teacher, the answers below the diagrams: sheet.ts PER_GRADE SEED [GRADE...]
const [perGrade, seed, ...wanted] = process.argv.slice(2) as string[]
const COLUMNS = 6
const WIDTH = 32

let state = Number(seed)
const random = () => {
  state = (Math.imul(state, 1103515245) + 12345) >>> 0
  return ((state >>> 8) % 100_003) / 100_003
}

function draw({ size, black, white, toPlay, kind, target, id }: ProblemBody): string[] {
  const signs = new Map<string, string>()
  for (const name of namesIn(black)) signs.set(name, 'X')
  for (const name of namesIn(white)) signs.set(name, 'O')
  for (const name of namesIn(target)) signs.set(name, signs.get(name) === 'X' ? '#' : '@')
  const xs = [...signs.keys()].map((name) => name.charCodeAt(0) - 97)
  const ys = [...signs.keys()].map((name) => name.charCodeAt(1) - 97)
  const span = (values: number[]) => [Math.max(0, Math.min(...values) - 2), Math.min(size - 1, Math.max(...values) + 2)]
  const [left, right] = span(xs) as [number, number]
  const [top, bottom] = span(ys) as [number, number]
  const letter = (index: number) => String.fromCharCode(97 + index)
  const columns = Array.from({ length: right - left + 1 }, (_, index) => letter(left + index))
  const rows = [`${id} ${toPlay === 'b' ? 'X' : 'O'} ${kind}`, `   ${columns.join(' ')}`]
  for (let y = top; y <= bottom; y++) {
    const edge = y === 0 || y === size - 1 ? '-' : '.'
    const cells = columns.map((column) => signs.get(column + letter(y)) ?? edge)
    rows.push(`${letter(y)} ${left === 0 ? '|' : ' '}${cells.join(' ')}${right === size - 1 ? '|' : ''}`)
  }
  return rows
}

const line = ([move, verdict, reply, next]: Answer): string =>
  `${move}${verdict === '!' ? '' : verdict}${reply ? ` (${reply})` : ''}${next ? ` ${next.map(line).join(' / ')}` : ''}`

for (const grade of wanted.length > 0 ? wanted : grades) {
  const chosen = [...problemsOf(grade).values()]
    .map((problem) => ({ problem, at: random() }))
    .sort((a, b) => a.at - b.at)
    .slice(0, Number(perGrade))
    .map(({ problem }) => problem)
  for (let at = 0; at < chosen.length; at += COLUMNS) {
    const cells = chosen.slice(at, at + COLUMNS).map(draw)
    for (let row = 0; row < Math.max(...cells.map((cell) => cell.length)); row++) {
      console.log(
        cells
          .map((cell) => (cell[row] ?? '').padEnd(WIDTH))
          .join('')
          .trimEnd(),
      )
    }
    console.log()
  }
  for (const { id, tree, techniques } of chosen)
    console.log(`${id}: ${tree.map(line).join('; ')}  [${techniques.join(' ')}]`)
  console.log()
}
