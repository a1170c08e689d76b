import { readFileSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import type { Move, StoneColor } from '#core/go/stone.ts'
import { moveNames, nameOfMove } from './name-of-move.ts'
import { parseShapeFile, type ShapeRule, shapesProvider } from './shapes.ts'

const shapes = parseShapeFile(readFileSync('public/assets/shapes/patterns.txt', 'utf8'))

/** `moves` as "B dd W qd": the last one is named. */
function nameAfter(moves: string, size = 19) {
  const stones = [...moves.matchAll(/([BW]) (\w)(\w)/g)].map(
    ([, color, column, row]): Move => ({
      color: color === 'B' ? 'black' : 'white',
      column: column!.charCodeAt(0) - 97,
      row: row!.charCodeAt(0) - 97,
    }),
  )
  const { color, ...point } = stones.pop()!
  return nameOfMove(shapes, new BoardPosition(size, { stones }), color, point)
}

test.each([
  ['W dd W cd B ed', 'attachment'],
  ['W aa B ba B ab', 'take'],
  ['W dd B cd B dc B ed', 'atari'],
  ['W dd B cd B dc W aa B ab B ba', 'take'],
  ['W ab W bb W ca B aa B ba', 'suicide'],
  ['B ce B ee B dd B df B de', 'fill'],
  ['B dd B fd B ed', 'connect'],
  ['B jj', 'tengen'],
  ['B jd', 'hoshi'],
  ['B dd', '4-4-point'],
  ['W dd B dd', undefined],
  ['W dd B fc', 'low-approach'],
  ['B dd B fc', 'low-enclosure'],
  ['B dd W cf B fc', 'small-knight'],
  ['W dc B ce', 'low-approach'],
  ['B cd W ec B ed', 'attachment'],
  ['W dc B ce W cd B de', 'stretch'],
  ['W dd B cc', '3-3-point-invasion'],
  ['W dd B cd B cc', 'stretch'],
  ['B pd W dd B pp', 'nirensei-opening'],
  ['B pd W dd B pq W dp B qk', 'low-chinese-opening'],
  ['B pd W dd B pq W jj B qk', undefined],
  ['B pd W dd B pq W dp B fq W cn B jp', 'kobayashi-opening'],
  ['B pd W dd B pp W dp B fq W cn B jp', 'hoshi'],
  ['B qd B cd W dc B dd', 'stretch'],
  ['W jj B ij B ii', 'stretch'],
  ['W jj B ji B ki', 'stretch'],
  ['W jj B ji B kj', 'hane'],
  ['W jj B ji B lj B kj', 'stretch'],
  ['W jc B kd', 'shoulder-hit'],
  ['W jd B kc', undefined],
  ['B gg B ii', 'diagonal-jump'],
  ['B gg B ig', 'one-point-jump'],
  ['B gg B ih', 'small-knight'],
])('%s is named %s', (moves, name) => {
  expect(nameAfter(moves)).toBe(name)
})

test('small boards have their own star points', () => {
  expect(['B ee', 'B ec', 'B cd', 'B gg'].map((move) => nameAfter(move, 9))).toEqual([
    'tengen',
    'hoshi',
    '3-4-point',
    '3-3-point',
  ])
})

/** Puts up what a row of the file asks for and has its move named. */
function nameOf({ boardSize: size, isCorner, pattern }: ShapeRule, anchor: ShapeRule['anchors'][number]) {
  const shift = isCorner || size ? 0 : 7
  const [x, y] = anchor
  const color = (value: number): StoneColor => (value > 0 ? 'black' : 'white')
  const stones = pattern
    .filter(([column, row, value]) => value !== 0 && !(column === x && row === y))
    .map(([column, row, value]) => ({ column: column + shift, row: row + shift, color: color(value) }))
  return nameOfMove(shapes, new BoardPosition(size ?? 19, { stones }), 'black', { column: x + shift, row: y + shift })
}

test('every name of the file has a text and is given to some move', () => {
  const names = [...new Set(shapes.map(({ name }) => name))]
  expect(names).toHaveLength(50)
  expect(names.filter((name) => !Object.hasOwn(moveNames, name))).toEqual([])
  const given = new Set(shapes.flatMap((rule) => rule.anchors.map((anchor) => nameOf(rule, anchor))))
  expect(names.filter((name) => !given.has(name))).toEqual([])
})

test('a row that is too short is left out, a bad number spoils the file', () => {
  expect(parseShapeFile('# nothing\n\na\t19\t\t0,0,1\nb\t19\t\t0,0,1;1,1\t2,2,-1\r\n')).toEqual([
    { name: 'b', boardSize: 19, isCorner: false, anchors: [[0, 0, 1]], pattern: [[2, 2, -1]] },
  ])
  expect(() => parseShapeFile('a\t\t\t0,x,1\t0,0,1')).toThrow()
})

test('without the file moves keep the names that need no shape', async () => {
  vi.stubGlobal('fetch', async () => new Response('', { status: 503 }))
  const none = await new Container().get(shapesProvider)
  vi.unstubAllGlobals()
  expect(nameOfMove(none, new BoardPosition(9), 'black', { column: 4, row: 4 })).toBe('tengen')
})
