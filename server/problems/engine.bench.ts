import { ownEngineTable } from '#core/engine/own-engine.ts'
import type { Figures } from '../../tools/figure.ts'
import { grades, type ProblemBody, problemsOf } from './body.ts'
import { focusOf, namesIn, playerColor, pointOf } from './document.ts'
import { framed } from './frame.ts'

const count = 100
const visits = 400

/** Proved fights of all grades, evenly chosen. */
function fights(): ProblemBody[] {
  const all = grades.flatMap((grade) => [...problemsOf(grade).values()]).filter(({ target }) => target)
  return Array.from({ length: count }, (_, index) => all[Math.floor((index * all.length) / count)]!)
}

/** The share of problems of which the engine finds the first move, asked for one in that part of the board. */
async function solved(): Promise<number> {
  const table = ownEngineTable()
  let right = 0
  const seen = new Map<string, string>()
  for (const problem of fights()) {
    const { size, tree } = problem
    const player = playerColor(problem)
    const { top, left, bottom, right: end } = focusOf(problem)
    const record = {
      size,
      rules: 'chinese',
      komi: 0,
      firstStones: framed(problem),
      firstPlayer: player,
      moves: [],
    } as const
    const analysis = await table.ask(record, (engine) => engine.analyse(player, visits, size * size))
    const points = analysis!.moves.flatMap(({ points: [point] }) => point ?? [])
    const move = points.find(({ column, row }) => column >= left && column <= end && row >= top && row <= bottom)
    const isRight = tree.some(
      ([names, verdict]) =>
        verdict !== '-' &&
        namesIn(names)
          .map(pointOf)
          .some(({ column, row }) => column === move?.column && row === move.row),
    )
    if (isRight) right++
    seen.set(problem.kind, `${seen.get(problem.kind) ?? ''}${isRight ? '+' : '-'}`)
  }
  for (const [kind, results] of seen) console.log(`  ${kind} ${results}`)
  await table.close()
  return (100 * right) / count
}

export const figures: Figures = { 'engine.problems': async () => ({ value: await solved(), unit: '%' }) }
