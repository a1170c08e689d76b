import { expect, test } from 'vitest'
import { currentWeights } from '../tools/engine-weights/current.ts'
import { Board } from './board.ts'
import { Playout } from './playout.ts'
import { BLACK, PASS, pointAt, WHITE } from './points.ts'
import { loadPlayouts } from './quick-playout.ts'
import { Random } from './random.ts'
import { readWeights } from './weights.ts'

test.each([9, 19])('the quick playouts are those of the plain ones on %i lines', async (size) => {
  const { playout: weights } = await readWeights(currentWeights())
  const [quick, plain] = [await loadPlayouts(weights, 7), new Playout(weights, new Random(7))]
  expect(quick).not.toBeInstanceOf(Playout)
  const start = new Board(size)
  start.play(pointAt(2, 3), BLACK)
  start.play(pointAt(3, 3), WHITE)
  const results = [quick, plain].map((playouts) =>
    Array.from({ length: 100 }, (_, index) => {
      const board = new Board(size)
      board.copyFrom(start)
      return playouts.run(board, index % 2 === 0 ? BLACK : WHITE, pointAt(3, 3), index % 3 === 0 ? PASS : pointAt(2, 3))
    }),
  )
  expect(results[0]).toEqual(results[1])
  expect(quick.held).toEqual(plain.held)
  expect(quick.first).toEqual(plain.first)
})
