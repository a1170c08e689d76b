import { expect, test } from 'vitest'
import { playThrough } from '#features/review/reviewed-game.ts'
import { gameToReview } from './coach-review-page.tsx'
import { gameOf } from './teaching-record.ts'
import { testRecord } from './test-game.ts'

test('a game with two handicap stones is reviewed on the board and with the komi that it had', () => {
  const record = testRecord({
    settings: { size: 9, handicap: 2, rules: 'chinese', komi: 7.5 },
    moves: [
      { color: 'white', point: { column: 2, row: 6 } },
      { color: 'black', point: { column: 4, row: 4 } },
    ],
    resignedBy: 'white',
  })
  const game = playThrough(gameToReview(record, 'Anna', 'en'))
  expect(game).toMatchObject({ names: { black: 'Anna', white: 'Atlas' }, viewer: 'black', record: { komi: 7.5 } })
  expect(game?.positions.at(-1)?.board.copyCells()).toEqual(gameOf(record).board.copyCells())
})

test('a game that was given up after a few moves has no result', () => {
  const moves = [{ color: 'black', point: { column: 4, row: 4 } }] as const
  expect(gameToReview(testRecord({ moves, resignedBy: 'black' }), 'Anna', 'en').result).toBeUndefined()
})
