import { fileURLToPath } from 'node:url'
import { isMainThread, parentPort, Worker, workerData } from 'node:worker_threads'
import { buildProblemPosition } from '#core/problems/problem.ts'
import { followMove, type SolutionNode } from '#core/problems/solution.ts'
import { allProblems, type ProblemBody } from '#server/problems/body.ts'
import { handedOut } from '#server/problems/document.ts'
import { puzzleOf } from '#server/problems/stored.ts'
import { Judge } from './judge.ts'
import { sameProblemKey } from './symmetry.ts'
import { faultOf } from './verify.ts'

/**
 * What the app would stumble over: content that its reader refuses, or a move that its board does. Each variant has the
 * same graph, so one tells for all.
 */
export function faultForPlayers(problem: ProblemBody): string | undefined {
  try {
    const shown = handedOut(problem, 3)
    const start = buildProblemPosition(shown)
    const player = shown.playerToMove
    const walk = (node: SolutionNode, path: readonly SolutionNode[]): void => {
      for (const { move } of node.children) {
        const { chosen, replies, reached } = followMove(node, move!, player)!
        const line = [...path, chosen, ...replies]
        const board = buildProblemPosition(shown)
        for (const { move: at, color } of line) {
          if (!board.placeStoneCaptures(at!.column, at!.row, color!)) throw new Error('A move is illegal')
        }
        walk(reached, line)
      }
    }
    if (start.listPlacedStones().length !== shown.initialStones.length) throw new Error('Two stones share a point')
    walk(shown.solutionTree, [])
    return undefined
  } catch (error) {
    return String(error)
  }
}

const keyOf = (problem: ProblemBody): string => {
  const { size, stones, mover } = puzzleOf(problem)
  return sameProblemKey(size, stones, mover)
}

interface Share {
  readonly part: number
  readonly parts: number
}

/** Proves every problem of the body, on so many threads; gives what is wrong, by id. */
export async function checkBody(threads: number): Promise<{ count: number; faults: ReadonlyMap<string, string> }> {
  const problems = allProblems()
  const faults = new Map<string, string>()
  const known = new Map<string, string>()
  for (const problem of problems) {
    const key = keyOf(problem)
    const other = known.get(key)
    if (other) faults.set(problem.id, `the same as ${other}`)
    known.set(key, problem.id)
  }
  await Promise.all(
    Array.from({ length: threads }, async (_, part) => {
      const share: Share = { part, parts: threads }
      const worker = new Worker(threadStart, { eval: true, workerData: share })
      const found = await new Promise<[string, string][]>((resolve, reject) => {
        worker.on('message', resolve).on('error', reject)
      })
      for (const [id, fault] of found) faults.set(id, fault)
    }),
  )
  return { count: problems.length, faults }
}

/** Threads do not inherit the loader that reads TypeScript. */
const threadStart = `import('tsx/esm/api').then(({ register }) => {
  register()
  return import(${JSON.stringify(import.meta.url)})
})`

if (!isMainThread && workerData?.parts) {
  const { part, parts } = workerData as Share
  const judge = new Judge()
  const faults = allProblems()
    .filter((_, index) => index % parts === part)
    .flatMap((problem) => {
      const fault = faultForPlayers(problem) ?? faultOf(judge, problem)
      return fault ? [[problem.id, fault]] : []
    })
  parentPort!.postMessage(faults)
}

if (isMainThread && process.argv[1] === fileURLToPath(import.meta.url)) {
  const { count, faults } = await checkBody(Number(process.argv[2] ?? 2))
  for (const [id, fault] of faults) console.log(`${id}: ${fault}`)
  console.log(`${count - faults.size} of ${count} problems are proved`)
  if (faults.size > 0) process.exitCode = 1
}
