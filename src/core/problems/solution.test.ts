import { expect, test } from 'vitest'
import { parseProblemContentEnvelope } from './move-graph.ts'
import { transformIds } from './orientation.ts'
import { buildProblemPosition, moveGraphToProblem, orientProblem, parseProblem } from './problem.ts'
import { followMove, judgeAnswerPath, parseSolutionNode, pickHintMove, type SolutionNode } from './solution.ts'
import { testEnvelope } from './test-problem.ts'

const problem = moveGraphToProblem(parseProblemContentEnvelope(testEnvelope()))
const root = problem.solutionTree!
const at = (row: number, column: number) => ({ column, row })

test('answers a right move, and points to the next one', () => {
  const step = followMove(root, at(2, 3), 'black')!
  expect(step.replies.map((reply) => reply.move)).toEqual([at(3, 4)])
  expect(step.outcome).toBe('continuePlay')
  expect(pickHintMove(step.reached, 'black')?.move).toEqual(at(3, 5))
})

test.each([
  ['the best moves', [at(2, 3), at(3, 5)], 'solved'],
  ['another right move', [at(2, 3), at(2, 4)], 'solved'],
  ['half of it', [at(2, 3)], 'continuePlay'],
  ['nothing', [], 'continuePlay'],
  ['a move that nobody wrote down', [at(0, 0)], 'failed'],
  ['a move that is refuted', [at(4, 3)], 'failed'],
  ['a move after the end', [at(2, 3), at(3, 5), at(0, 0)], 'failed'],
  ["the opponent's move", [at(2, 3), at(3, 4)], 'failed'],
])('judges %s', (_, path, outcome) => {
  expect(judgeAnswerPath(root, 'black', path)).toBe(outcome)
})

test('a refuted line fails even if it ends as solved, and no hint leads there', () => {
  const move = { row: 0, col: 0 }
  const end = { move: { row: 2, col: 2 }, color: 'black', result: 'solved' }
  const refuted = {
    move,
    color: 'black',
    evaluation: 'refutation',
    children: [{ move, color: 'white', children: [end] }],
  }
  const node = parseSolutionNode({ children: [refuted] })
  expect(pickHintMove(node, 'black')).toBeUndefined()
  expect(judgeAnswerPath(node, 'black', [at(0, 0)])).toBe('continuePlay')
  expect(judgeAnswerPath(node, 'black', [at(0, 0), at(2, 2)])).toBe('failed')
})

test('a turned problem is solved by the turned moves', () => {
  for (const orientation of transformIds) {
    const turned = orientProblem(problem, orientation)
    const board = buildProblemPosition(turned)
    const solving = (node: SolutionNode): string => {
      const step = followMove(node, node.children[0]!.move!, 'black')!
      for (const { move, color } of [step.chosen, ...step.replies]) {
        expect(board.placeStoneCaptures(move!.column, move!.row, color!)).toBeDefined()
      }
      return step.outcome === 'continuePlay' ? solving(step.reached) : step.outcome
    }
    expect(solving(turned.solutionTree!)).toBe('solved')
    expect(turned.initialStones.every((stone) => board.contains(stone.column, stone.row))).toBe(true)
  }
  const turned = orientProblem(problem, 'rotate-90')
  expect(turned.initialStones[1]).toEqual({ color: 'black', column: 5, row: 2 })
  expect(turned.focusRegion).toEqual({ top: 1, left: 3, bottom: 6, right: 7 })
})

test('takes usual values for what a plain problem leaves out', () => {
  expect(parseProblem({})).toMatchObject({
    title: '',
    boardSize: 19,
    playerToMove: 'black',
    initialStones: [],
    solutionTree: undefined,
    rules: { koRule: 'simple', suicideAllowed: false },
  })
  expect(parseProblem({ rules: { ko: ' Positional-SuperKo ', suicide: 'ALLOWED' } }).rules).toEqual({
    koRule: 'positionalSuperko',
    suicideAllowed: true,
  })
  expect(() => parseProblem({ rules: { ko: 'none' } })).toThrow('Unsupported problem ko rule: none')
  expect(() => parseProblem({ rules: 1 })).toThrow('Problem rules must be an object')
})

test.each([
  [{ title: 'problem.7.title', localizedTitle: ' Net ' }, 'Net'],
  [{ id: '7', slug: ' net-7 ' }, 'net-7'],
  [{ id: '7', slug: '' }, ''],
  [{ id: '7' }, '7'],
])('picks the title of %j', (map, title) => {
  expect(parseProblem(map).title).toBe(title)
})
