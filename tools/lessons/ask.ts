import { readFileSync } from 'node:fs'
import { columnOf, rowOf } from '#engine/points.ts'
import { fightOf, winningMoves } from '#engine/solving/puzzle.ts'
import { judge } from '../problems/status.ts'
import { fight, LIMIT, solver } from './prove.ts'
import { readChapter } from './source.ts'

// For authors: what becomes of the group with a number, and which moves decide it? Reads drawings as the chapters have
// them, parted by blank lines; a comma is an empty point where the fight goes on: ask.ts [SIZE [chase]] < drawings
const [size = '9', chase] = process.argv.slice(2)

for (const drawing of readFileSync(0, 'utf8')
  .trim()
  .split(/\n\s*\n/)) {
  const [lesson] = readChapter(`## ask | - | -\nsize ${size}\n${drawing}\n* - | -`, 'drawing')
  const [step] = lesson!.steps
  const [target] = [...step!.names].filter(([name]) => /\d/.test(name)).map(([, point]) => point)
  if (!target) throw new Error('Put a number on a stone of the group: 1 to 4 are black, 5 to 9 white')
  const own = step!.start.find(({ column, row }) => column === target.column && row === target.row)!.color
  const nameOf = (point: number): string =>
    [...step!.names].find(([, { column, row }]) => column === columnOf(point) && row === rowOf(point))?.[0] ??
    String.fromCharCode(97 + columnOf(point), 97 + rowOf(point))
  console.log(drawing)
  for (const mover of ['black', 'white'] as const) {
    const puzzle = fight(step!, step!.start, target, chase === 'chase', mover)
    const opened = fightOf(puzzle)
    const moves = winningMoves(solver, opened, puzzle.mover, LIMIT)
    const task = mover === own ? 'saves it' : 'takes it'
    console.log(
      `  ${mover} first: ${judge(solver, opened, puzzle.mover, LIMIT)}; ${task}: ${moves?.map(nameOf).join(' ')}`,
    )
  }
  console.log()
}
