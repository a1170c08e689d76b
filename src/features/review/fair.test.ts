import { afterAll, expect, test } from 'vitest'
import { judgeGame } from '#core/engine/judge-game.ts'
import { isMistake, judgeTogether } from '#core/engine/judged-move.ts'
import { ownEngineTable } from '#core/engine/own-engine.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { summarizeGameReview } from './summary.ts'

const table = ownEngineTable()
afterAll(() => table.close())

/** "ee" is a stone in the middle; the sides take turns. */
const gameOf = (moves: string): GameRecord => ({
  size: 9,
  rules: 'chinese',
  komi: 7.5,
  firstStones: [],
  firstPlayer: 'black',
  moves: moves.split(' ').map((name, index) => ({
    color: index % 2 ? 'white' : 'black',
    point: { column: name.charCodeAt(0) - 97, row: name.charCodeAt(1) - 97 },
  })),
})

/** How well Black played, and how many of the moves were mistakes. */
async function review(moves: string) {
  const record = gameOf(moves)
  const judged = await judgeGame(table, record)
  const together = judgeTogether(judged!.moves)
  const { black } = summarizeGameReview({ ...judged!, moves: together }, record, undefined)
  const mistakes = together.filter((move) => move.color === 'black' && isMistake(move)).length
  return { accuracy: black.accuracy!, mistakes }
}

test('who puts stones anywhere is told so', async () => {
  const { accuracy, mistakes } = await review(
    'fc fe ei df ge gf hi gd ai gc bb dc ia dh da fb ag cg ih gh ga gb bi bh ah ci',
  )
  expect(accuracy).toBeLessThan(45)
  expect(mistakes).toBeGreaterThanOrEqual(3)
})

test('who plays well is left in peace', async () => {
  const { accuracy, mistakes } = await review(
    'fe de df cf ef cg ec cd cc bc dd fg eg gf ge eh bd ce bb ed dc he hd hf dh ee ff fh dg ch di fd gd fc gc gb hb eb',
  )
  expect(accuracy).toBeGreaterThan(80)
  expect(mistakes).toBeLessThanOrEqual(1)
})
