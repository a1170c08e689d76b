import { expect, test } from 'vitest'
import { answerSgfPoints } from './answer-sgf.ts'
import { type AnswerWalk, buildAnswerWalk, parseBoardCoordinate } from './answer-tree.ts'
import { readLessonQuestion } from './lesson-reader.ts'

const build = (question: Record<string, unknown>, size = 9) => buildAnswerWalk(size, [], readLessonQuestion(question))

/** The lines that a walk can take from here on, as the answer has them. */
function linesFrom(walk: AnswerWalk): string[] {
  const name = (point?: { column: number; row: number }) => (point ? `${point.column},${point.row}` : 'pass')
  const lines = (node: AnswerWalk['node']): string[] =>
    node.children.length === 0
      ? [node.isWrong ? '✗' : '✓']
      : node.children.flatMap((child) => lines(child).map((rest) => `${child.color![0]}${name(child.point)} ${rest}`))
  return lines(walk.node)
}

test.each([
  ['a line', { correctMoves: ['D4 E5 D5'] }, ['b3,5 w4,4 b3,4 ✓']],
  ['a line of White', { correctMoves: ['E5 > D4'], playerColor: 'white' }, ['w4,4 b3,5 ✓']],
  [
    'other signs between moves',
    { correctMoves: ['D4,E5;pass', 'D4 - E5 - F6'] },
    ['b3,5 w4,4 bpass ✓', 'b3,5 w4,4 b5,3 ✓'],
  ],
  [
    'points instead of one move',
    {
      correctMoves: ['C3'],
      correctPoints: [
        { x: 3, y: 3 },
        { x: 4, y: 4 },
      ],
    },
    ['b3,3 ✓', 'b4,4 ✓'],
  ],
  ['a point by its name', { correctAnswer: 'D4' }, ['b3,5 ✓']],
  ['a record', { answerSgf: '(;SZ[9]AB[dd];W[ee];B[ff])' }, ['w4,4 b5,5 ✓']],
  ['a wrong branch', { answerSgf: '(;SZ[9](;B[aa])(;B[bb]C[Wrong];W[cc]C[Correct]))' }, ['b0,0 ✓', 'b1,1 w2,2 ✗']],
  ['a bad move', { answerSgf: '(;SZ[9](;B[aa])(;B[bb]BM[1]))' }, ['b0,0 ✓', 'b1,1 ✗']],
])('reads %s', (_, question, lines) => {
  expect(linesFrom(build(question)!)).toEqual(lines)
})

test.each([
  [{ correctMoves: ['D4 / E5'] }, 'Invalid published answer line'],
  [{ correctMoves: ['d4'] }, 'Invalid published answer line'],
  [{ correctMoves: ['D44'] }, 'Published answer coordinate is invalid'],
  [{ correctMoves: ['D4 D4'] }, 'Published answer contains an illegal move'],
  [{ answerSgf: '(;SZ[9]AB[aa:cc]AW[bb];B[ee])' }, 'Overlapping SGF setup'],
  [{ answerSgf: '(;SZ[9]AB[cc:aa];B[ee])' }, 'Invalid SGF setup'],
  [{ answerSgf: '(;SZ[9](;B[aa]C[WRONG])(;B[aa]))' }, 'Conflicting answer outcomes'],
  [{ answerSgf: '(;SZ[9];B[aa]C[@i18n:label])' }, 'Answer SGF contains unresolved source labels'],
  [{ answerSgf: '(;SZ[9];B[aa]C[Wrong])' }, 'Published answer has no successful path'],
  [{ answerSgf: '(;SZ[9]PL[B];W[aa])' }, 'Published answer has no user move'],
  [{ answerSgf: '(;SZ[9];B[zz])' }, 'SGF coordinate outside board'],
])('refuses %o', (question, message) => {
  expect(() => build(question)).toThrow(message)
})

const edge = (id: string, color: string, [row, col]: readonly number[], toNodeId: string, preferred = false) => ({
  id,
  evaluation: 'correct',
  preferred,
  toNodeId,
  move: { kind: 'play', color, point: { row, col } },
})
const solved = { terminal: { outcome: 'solved', reason: '' }, edges: [] }
const graph = (nodes: readonly object[]) => ({
  answerGraph: { model: 'move-graph', rootNodeId: 'a', autoReplyPolicy: 'preferred-edge', nodes },
})

test('the opponent begins with the move that the authors prefer', () => {
  const walk = build(
    graph([
      { id: 'a', actor: 'auto', edges: [edge('1', 'white', [0, 0], 'b'), edge('2', 'white', [1, 1], 'b', true)] },
      { id: 'b', actor: 'user', edges: [edge('3', 'black', [4, 4], 'c', true)] },
      { id: 'c', ...solved },
    ]),
  )!
  expect(walk.at.move?.point).toEqual({ column: 1, row: 1 })
  const end = walk.after(walk.find({ column: 4, row: 4 })!)
  expect(end.isSolved).toBe(true)
})

test('lines that meet share what follows, and none may come back to itself', () => {
  const fork = (index: number) => ({
    id: index === 0 ? 'a' : `n${index}`,
    actor: 'user',
    edges: [0, 1].map((way) => edge(`${index}-${way}`, index % 2 ? 'white' : 'black', [index, way], `n${index + 1}`)),
  })
  const long = graph([...Array.from({ length: 60 }, (_, index) => fork(index)), { id: 'n60', ...solved }])
  expect(() => build(long, 19)).toThrow('Published answer')
  const circle = graph([{ id: 'a', actor: 'user', edges: [edge('1', 'black', [0, 0], 'a')] }])
  expect(() => build(circle)).toThrow('Answer graph contains a cycle')
})

test('coordinates leave out the letter I and count from below', () => {
  expect(parseBoardCoordinate(' q16 ', 19)).toEqual({ column: 15, row: 3 })
  expect(parseBoardCoordinate('J1', 9)).toEqual({ column: 8, row: 8 })
  expect(parseBoardCoordinate('K5', 9)).toBeUndefined()
  expect(answerSgfPoints('(;SZ[9')).toEqual([])
})
