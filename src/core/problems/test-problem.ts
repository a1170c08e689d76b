import type { JsonMap } from '../json.ts'

type Color = 'black' | 'white'

/** `[row, column]`, then who plays there is told by the node it leaves. */
type Edge = readonly [row: number, column: number, to: string, evaluation?: string, preferred?: boolean]

const edgesOf = (node: string, color: Color, edges: readonly Edge[]) =>
  edges.map(([row, col, toNodeId, evaluation = 'best', preferred = evaluation === 'best'], index) => ({
    id: `${node}-${index}`,
    move: { kind: 'play', color, point: { row, col } },
    evaluation,
    preferred,
    toNodeId,
  }))

export const userNode = (id: string, ...edges: readonly Edge[]) => ({
  id,
  actor: 'user',
  terminal: null,
  edges: edgesOf(id, 'black', edges),
})

export const autoNode = (id: string, ...edges: readonly Edge[]) => ({
  id,
  actor: 'auto',
  terminal: null,
  edges: edgesOf(id, 'white', edges),
})

export const endNode = (id: string, outcome: 'solved' | 'failed' = 'solved') => ({
  id,
  actor: null,
  terminal: { outcome, reason: 'authored' },
  edges: [],
})

/** Black catches a stone in two moves; a third first move is refuted. */
export const testNodes: readonly JsonMap[] = [
  userNode('start', [2, 3, 'answer'], [4, 3, 'loses', 'refutation']),
  autoNode('answer', [3, 4, 'go on']),
  userNode('go on', [3, 5, 'done'], [2, 4, 'done', 'acceptable']),
  autoNode('loses', [2, 3, 'lost']),
  endNode('lost', 'failed'),
  endNode('done'),
]

/** The content of a problem as the server sends it, for tests. */
export const testContent = (changes: JsonMap = {}): JsonMap => ({
  specVersion: 2,
  requiredCapabilities: ['problem.move-graph.v1'],
  optionalCapabilities: [],
  meta: {
    defaultLocale: 'en',
    title: [{ locale: 'en', text: 'Chase' }],
    prompt: [
      { locale: 'en', text: 'Black to play: capture one white stone.' },
      { locale: 'zh', text: '黑先：吃掉一颗白子。' },
    ],
    difficulty: { code: '15k', rank: 15 },
    problemType: 'capture',
    knowledgeTags: ['ladder'],
  },
  board: {
    size: 9,
    rules: { ko: 'simple', suicide: 'forbidden' },
    initialState: {
      nextToPlay: 'black',
      stones: [
        { color: 'white', row: 3, col: 3 },
        { color: 'black', row: 3, col: 2 },
      ],
      koPoint: null,
      captures: { black: 0, white: 0 },
    },
  },
  objective: { kind: 'best-sequence', side: 'black', successMode: 'authored-solution' },
  solution: { model: 'move-graph', rootNodeId: 'start', autoReplyPolicy: 'preferred-edge', nodes: testNodes },
  presentation: { focusRegion: { top: 1, left: 1, bottom: 5, right: 6 }, orientationPolicy: 'allow-dihedral' },
  ...changes,
})

export const testEnvelope = (changes: JsonMap = {}): JsonMap => ({
  problemId: 'p1',
  revision: 1,
  variantOrdinal: 0,
  canonicalContentHash: 'a'.repeat(64),
  transformId: 'identity',
  variantKey: 'p1:0',
  payloadHash: 'b'.repeat(64),
  content: testContent(),
  ...changes,
})
