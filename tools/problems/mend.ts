import { appendFileSync, readFileSync, writeFileSync } from 'node:fs'
import { type Answer, allProblems, gradeOfId, grades, type ProblemBody, problemFolder } from '#server/problems/body.ts'
import { Judge } from './judge.ts'
import { answerWrongMoves } from './refute.ts'
import { faultOf } from './verify.ts'

// Works all problems out again that the solver decides, mends the solutions that do not hold and finds out which can't be
// mended: mend.ts find OUTPUT [KIND+ID+... [PART PARTS]]; then mend.ts apply OUTPUT... changes content/problems.
const [task, ...rest] = process.argv.slice(2) as string[]

interface Mended {
  readonly id: string
  readonly fault: string
  /** What solves it after all. Without one the problem is withdrawn. */
  readonly tree?: readonly Answer[]
}

function mend(judge: Judge, problem: ProblemBody): Mended | undefined {
  const fault = faultOf(judge, problem)
  if (!fault) return undefined
  const completed = judge.complete(problem)
  const tree = completed && answerWrongMoves(judge.solver, { ...problem, tree: completed })
  const isMended = tree && !faultOf(judge, { ...problem, tree })
  return { id: problem.id, fault, ...(isMended && { tree }) }
}

const decidedKinds = ['capture', 'save', 'fork', 'kill', 'live', 'race', 'ko', 'seki', 'connect', 'cut']

function find([output, kinds, part = '0', parts = '1']: readonly string[]): void {
  const judge = new Judge()
  writeFileSync(output!, '')
  const wanted = kinds?.split('+') ?? decidedKinds
  const decided = allProblems().filter(
    ({ id, kind, withdrawn }) => !withdrawn && (wanted.includes(kind) || wanted.includes(id)),
  )
  for (const [index, problem] of decided.entries()) {
    if (index % Number(parts) !== Number(part)) continue
    const mended = mend(judge, problem)
    if (mended) appendFileSync(output!, `${JSON.stringify(mended)}\n`)
  }
}

function apply(files: readonly string[]): void {
  const lines = files.flatMap((file) => readFileSync(file, 'utf8').split('\n').filter(Boolean))
  const mended = new Map(lines.map((line) => JSON.parse(line) as Mended).map((each) => [each.id, each]))
  for (const grade of grades) {
    const problems = allProblems().filter(({ id }) => gradeOfId(id) === grade)
    const bodies = problems.map((problem) => {
      const change = mended.get(problem.id)
      if (!change) return problem
      const { id, revision = 1, ...body } = problem
      if (!change.tree) return { id, ...(revision > 1 && { revision }), withdrawn: true, ...body }
      return { id, revision: revision + 1, ...body, tree: change.tree }
    })
    writeFileSync(new URL(`${grade}.jsonl`, problemFolder), bodies.map((body) => `${JSON.stringify(body)}\n`).join(''))
  }
  const repaired = [...mended.values()].filter(({ tree }) => tree).length
  console.log(`${repaired} mended, ${mended.size - repaired} withdrawn`)
}

if (task === 'find') find(rest)
else apply(rest)
