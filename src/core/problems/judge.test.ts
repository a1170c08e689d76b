import { expect, test } from 'vitest'
import { graphJudge, type Judgement, solutionJudge } from './judge.ts'
import { parseProblemContentEnvelope } from './move-graph.ts'
import { moveGraphToProblem } from './problem.ts'
import { testContent, testEnvelope, testNodes } from './test-problem.ts'

const at = (row: number, column: number) => ({ column, row })

function judges(nodes = testNodes) {
  const solution = { model: 'move-graph', rootNodeId: 'start', autoReplyPolicy: 'preferred-edge', nodes }
  const envelope = parseProblemContentEnvelope(testEnvelope({ content: testContent({ solution }) }))
  return { graph: graphJudge(envelope.document.solution, 'black'), tree: solutionJudge(moveGraphToProblem(envelope)) }
}

test.each([
  ['half of it', [at(2, 3)], 'continuePlay'],
  ['all of it', [at(2, 3), at(3, 5)], 'solved'],
  ['a move that nobody wrote down', [at(0, 0)], 'failed'],
  ['a move that is refuted', [at(4, 3)], 'failed'],
  ['a pass', [undefined], 'failed'],
])('graph and tree judge %s alike', (_, path, outcome) => {
  const { graph, tree } = judges()
  const { replies } = tree.answer(path) as Judgement
  expect(graph.answer(path)).toMatchObject({ outcome, replies })
  expect(graph.solution!()).toEqual(tree.solution!())
})

test('a graph that answers with a pass knows no way on', () => {
  const pass = { id: 'pass', move: { kind: 'pass', color: 'white', point: null }, evaluation: 'best', preferred: true }
  const nodes = testNodes.map((node) =>
    node.id === 'answer' ? { ...node, edges: [{ ...pass, toNodeId: 'go on' }] } : node,
  )
  expect(judges(nodes).graph.answer([at(2, 3)])).toMatchObject({ outcome: 'broken', replies: [] })
})
