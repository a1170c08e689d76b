import { expect, test } from 'vitest'
import { positionsOf } from '#core/go/game-position.ts'
import { readTrainingConfig, recordOf, writeTrainingConfig } from '../training/data/config.ts'
import { reviewLaunchOf } from './review-launch.ts'
import { gameOf } from './teaching-record.ts'
import { testRecord } from './test-game.ts'

test('a game with handicap stones is reviewed on the board and with the komi that it had', () => {
  const settings = { size: 9, handicap: 2, rules: 'chinese', komi: 7.5 } as const
  const record = testRecord({
    settings,
    moves: [
      { color: 'white', point: { column: 2, row: 6 } },
      { color: 'black', point: { column: 4, row: 4 } },
    ],
    resignedBy: 'white',
  })
  const game = gameOf(record)
  const { input } = reviewLaunchOf(record, game)
  const stored = readTrainingConfig(JSON.parse(JSON.stringify(writeTrainingConfig(input.config))))
  const reviewed = recordOf(stored, input.moves)
  expect(reviewed.komi).toBe(7.5)
  expect(positionsOf(reviewed).at(-1)?.board.copyCells()).toEqual(game.board.copyCells())
})
