import { expect, test } from 'vitest'
import type { JsonMap } from '../json.ts'
import { parseProblemContentEnvelope } from './move-graph.ts'
import { autoNode, endNode, testContent, testEnvelope, userNode } from './test-problem.ts'

const content = testContent()
const withContent = (changes: JsonMap) => testEnvelope({ content: { ...content, ...changes } })
const section = (name: string, changes: JsonMap) =>
  withContent({ [name]: { ...(content[name] as JsonMap), ...changes } })
const withNodes = (...nodes: readonly JsonMap[]) => section('solution', { rootNodeId: 'a', nodes })
const board = content.board as { readonly initialState: JsonMap }
const withStones = (...stones: readonly JsonMap[]) =>
  section('board', { initialState: { ...board.initialState, stones } })

test('reads what the server hands out', () => {
  const envelope = parseProblemContentEnvelope(testEnvelope())
  expect(envelope).toMatchObject({ problemId: 'p1', revision: 1, variantKey: 'p1:0', payloadHash: 'b'.repeat(64) })
  const { meta, board, side, solution } = envelope.document
  expect([meta.prompt.get('zh'), board.stones[0], side]).toEqual([
    '黑先：吃掉一颗白子。',
    { color: 'white', column: 3, row: 3 },
    'black',
  ])
  expect(solution.nodes.get('start')?.edges[1]).toEqual({
    id: 'start-1',
    move: { color: 'black', point: { column: 3, row: 4 } },
    evaluation: 'refutation',
    preferred: false,
    toNodeId: 'loses',
  })
})

test.each<[what: string, JsonMap]>([
  [
    'both known capabilities',
    withContent({ requiredCapabilities: ['problem.move-graph.v1', 'problem.answer-path.v1'] }),
  ],
  ['the last variant', testEnvelope({ variantOrdinal: 7 })],
  [
    'a text told twice',
    section('meta', {
      title: [
        { locale: 'en', text: 'A' },
        { locale: 'en', text: 'A' },
      ],
    }),
  ],
  ['texts as an object', section('meta', { title: { en: '' } })],
  ['a region of one point', section('presentation', { focusRegion: { top: 2, left: 2, bottom: 2, right: 2 } })],
  ['lines that meet', withNodes(userNode('a', [0, 0, 'b'], [0, 1, 'b']), autoNode('b', [1, 1, 'c']), endNode('c'))],
  ['a root that ends it', withNodes(endNode('a'))],
])('takes %s', (_, envelope) => {
  expect(() => parseProblemContentEnvelope(envelope)).not.toThrow()
})

test.each<[message: string, JsonMap]>([
  ['revision must be positive', testEnvelope({ revision: 0 })],
  ['revision must be an integer', testEnvelope({ revision: 1.5 })],
  ['variantOrdinal must be 0..7', testEnvelope({ variantOrdinal: 8 })],
  ['payloadHash must be a lowercase SHA-256', testEnvelope({ payloadHash: 'B'.repeat(64) })],
  ['Unsupported transformId: upside-down', testEnvelope({ transformId: 'upside-down' })],
  ['Unsupported problem content version: 1', withContent({ specVersion: 1 })],
  [
    'Unsupported required problem capabilities: x,y',
    withContent({ requiredCapabilities: ['problem.move-graph.v1', 'x', 'y'] }),
  ],
  ['Move graph capability is required', withContent({ requiredCapabilities: ['problem.answer-path.v1'] })],
  ['requiredCapabilities contains duplicate values', withContent({ requiredCapabilities: ['x', 'x'] })],
  ['optionalCapabilities must be a list', withContent({ optionalCapabilities: undefined })],
  ['title must not be empty', section('meta', { title: [] })],
  [
    'title contains duplicate locale: en',
    section('meta', {
      title: [
        { locale: 'en', text: 'A' },
        { locale: 'en', text: 'B' },
      ],
    }),
  ],
  ['Unsupported problem objective', section('objective', { kind: 'win' })],
  ['Unsupported problem solution model', section('solution', { model: 'tree' })],
  ['Objective side must match nextToPlay', section('objective', { side: 'white' })],
  ['Unsupported board size: 10', section('board', { size: 10 })],
  ['Duplicate initial stone point', withStones({ color: 'black', row: 1, col: 1 }, { color: 'white', row: 1, col: 1 })],
  ['Point is outside 9 x 9 board: 9,0', withStones({ color: 'black', row: 9, col: 0 })],
  ['Focus region is reversed', section('presentation', { focusRegion: { top: 5, left: 0, bottom: 3, right: 8 } })],
  ['Focus region is outside board', section('presentation', { focusRegion: { top: 0, left: 0, bottom: 3, right: 9 } })],
  ['Move graph root does not exist', withNodes()],
  ['Move node must be either playable or terminal', withNodes({ ...endNode('a'), actor: 'user' })],
  ['Duplicate move node ID: a', withNodes(endNode('a'), endNode('a'))],
  ['Non-terminal node has no edges: a', withNodes(userNode('a'))],
  ['Auto node must have one preferred edge: a', withNodes(autoNode('a', [0, 0, 'b'], [1, 1, 'b']), endNode('b'))],
  ['Move color does not match actor: a-0', withNodes({ ...autoNode('a', [0, 0, 'b']), actor: 'user' }, endNode('b'))],
  ['Duplicate move at node a', withNodes(userNode('a', [0, 0, 'b'], [0, 0, 'b']), endNode('b'))],
  ['Missing move node: z', withNodes(userNode('a', [0, 0, 'z']))],
  ['Move graph contains a cycle', withNodes(userNode('a', [0, 0, 'b']), autoNode('b', [1, 1, 'a']))],
  ['Move graph contains unreachable nodes', withNodes(endNode('a'), endNode('b'))],
])('refuses: %s', (message, envelope) => {
  expect(() => parseProblemContentEnvelope(envelope)).toThrow(message)
})
