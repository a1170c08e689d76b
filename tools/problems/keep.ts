import { appendFileSync, readFileSync } from 'node:fs'
import {
  type Answer,
  allProblems,
  gradeOfId,
  grades,
  type ProblemBody,
  problemFolder,
  problemsOf,
} from '#server/problems/body.ts'
import { pointOf, puzzleOf } from '#server/problems/stored.ts'
import type { Described } from './describe.ts'
import { endInTime } from './ending.ts'
import { difficulty, gradeOf } from './grade.ts'
import { spiritOf } from './spirit.ts'
import { sameProblemKey } from './symmetry.ts'
import { isWorthSetting } from './taste.ts'

// Adds the best of what make.ts has found to the grades that have fewer problems than wanted: keep.ts MOST_PER_GRADE FILE...
const [most, ...files] = process.argv.slice(2) as string[]
/** The share of a grade that may ask the same question. */
const MOST_OF_A_KIND = 0.6
const MOST_PER_GAME = 4
/** How many problems may teach the same thing at the same spot: in a closed fight, on the open board, on a whole board. */
const MOST_ALIKE = [3, 10, 12]

const positions = new Set<string>()
const spirits = new Map<string, number>()
const perGame = new Map<string, number>()
const known = new Set<string>()

const positionOf = ({ size, black, white }: Pick<ProblemBody, 'size' | 'black' | 'white'>) =>
  `${size} ${[black, white].sort().join(' ')}`
const countMore = (counts: Map<string, number>, key: string) => counts.set(key, (counts.get(key) ?? 0) + 1)

for (const problem of allProblems()) {
  const { size, stones, mover } = puzzleOf(problem)
  known.add(sameProblemKey(size, stones, mover))
  positions.add(positionOf(problem))
  countMore(spirits, spiritOf(problem))
}

const byGrade = new Map<string, Described[]>(grades.map((grade) => [grade, []]))
for (const file of files) {
  for (const line of readFileSync(file, 'utf8').split('\n')) {
    if (!line.endsWith('}')) continue
    const problem = JSON.parse(line) as Described
    if (!isWorthSetting(problem) || known.has(problem.key)) continue
    known.add(problem.key)
    byGrade.get(gradeOf(problem))!.push(problem)
  }
}

const TECHNIQUES = ['snapback', 'net', 'connect-and-die', 'throw-in', 'sacrifice', 'ladder', 'capture']
const techniqueOf = ({ kind, techniques }: Described) =>
  (kind !== 'save' && TECHNIQUES.find((technique) => techniques.includes(technique))) || ''

/** Takes turns between the techniques, so that a common one doesn't crowd out the others, and classical problems first. */
function choose(problems: readonly Described[], count: number): Described[] {
  const heaps = new Map<string, Described[]>()
  for (const problem of problems) {
    const name =
      problem.source === 'game' ? `${problem.kind} ${techniqueOf(problem)} ${problem.story ? 'told' : ''}` : 'classical'
    heaps.set(name, [...(heaps.get(name) ?? []), problem])
  }
  const chosen: Described[] = []
  const kinds = new Map<string, number>()
  while (chosen.length < count && heaps.size > 0) {
    for (const [name, heap] of heaps) {
      const problem = heap.shift()
      if (!problem || (kinds.get(problem.kind) ?? 0) >= MOST_OF_A_KIND * count) heaps.delete(name)
      else if (chosen.length < count && isFresh(problem)) {
        chosen.push(problem)
        countMore(kinds, problem.kind)
      }
    }
  }
  return chosen
}

const mainLine = ([move, , reply, answers]: Answer): string[] => [
  move,
  ...(reply ? [reply] : []),
  ...(answers ? mainLine(answers[0]!) : []),
]

/** Neither the same position again, for the other side, nor a fight of the same game, nor one idea or game too often. */
function isFresh(problem: Described): boolean {
  const { game, kind, target, region, story, tree } = problem
  const spirit = spiritOf(problem)
  const position = positionOf(problem)
  const fight = `${game} ${kind} ${mainLine(tree[0]!).map((move) => pointOf(move) - pointOf(target))}`
  const from = `${game} ${kind}`
  if (positions.has(position) || (spirits.get(spirit) ?? 0) >= MOST_ALIKE[region ? 0 : story ? 2 : 1]!) return false
  if (game !== undefined && ((perGame.get(from) ?? 0) >= MOST_PER_GAME || positions.has(fight))) return false
  countMore(spirits, spirit)
  countMore(perGame, from)
  positions.add(position)
  positions.add(fight)
  return true
}

// The hardest first: they are rare, and would lose to the same position seen from the easier side.
for (const grade of [...grades].reverse()) {
  const before = problemsOf(grade)
  const numbers = allProblems().flatMap(({ id }) => (gradeOfId(id) === grade ? Number(id.slice(grade.length + 1)) : []))
  const found = byGrade.get(grade)!
  const chosen = choose(found, Number(most) - before.size).sort((a, b) => difficulty(a) - difficulty(b))
  let number = Math.max(0, ...numbers)
  for (const problem of chosen) {
    const { size, black, white, toPlay, kind, target, region, techniques, story, last } = problem
    const id = `${grade}-${String(++number).padStart(3, '0')}`
    const tree = endInTime(problem)
    const body: ProblemBody = { id, size, black, white, toPlay, kind, target, region, techniques, story, last, tree }
    appendFileSync(new URL(`${grade}.jsonl`, problemFolder), `${JSON.stringify(body)}\n`)
  }
  console.log(`${grade}\t${before.size} + ${chosen.length} of ${found.length}`)
}
