import { expect, test } from 'vitest'
import type { GameRecord } from '../go/game-record.ts'
import { judgeClosely, reviewClosely } from './judge-game.ts'
import { betterLines } from './judged-move.ts'
import { candidate, testTable } from './test-table.ts'

const at = (column: number) => ({ column, row: 4 })

test.each([
  ['black', 1],
  ['white', -1],
] as const)('on a closer look a move of %s is worth what follows it, not what it promised', async (color, side) => {
  const line = (column: number, lead: number) => candidate(column, 4, { scoreLeadBlack: side * lead })
  const leadAfter = new Map([
    [0, -8],
    [2, -3],
    [6, 4],
  ])
  const { newTable } = testTable({
    judge: ([first]) =>
      first
        ? { scoreLeadBlack: side * leadAfter.get(first.column)!, moves: [line(7, 0)] }
        : { scoreLeadBlack: side * 6, moves: [line(2, 6), line(6, 3)] },
  })
  const moves = [{ color, point: at(0) }]
  const record: GameRecord = { size: 9, rules: 'chinese', komi: 7.5, firstStones: [], firstPlayer: color, moves }
  const judged = await judgeClosely(newTable(), record, 1)
  expect(judged).toMatchObject({ scoreLoss: 13, grade: 'mistake' })
  expect(betterLines(judged!).map(({ points }) => points)).toEqual([[at(6), at(7)]])
})

test('a review names no pass after which a game stands no better', async () => {
  const { newTable } = testTable({
    judge: (moves) => {
      if (moves.length) return { scoreLeadBlack: moves[0]?.column === 2 && moves[0].row === 4 ? 5 : -8 }
      return {
        scoreLeadBlack: 6,
        moves: [candidate(-1, 0, { scoreLeadBlack: 6 }), candidate(2, 4, { scoreLeadBlack: 6 })],
      }
    },
  })
  const moves = [{ color: 'black', point: at(0) }] as const
  const record: GameRecord = { size: 9, rules: 'chinese', komi: 7.5, firstStones: [], firstPlayer: 'black', moves }
  const judged = await reviewClosely(newTable(), record, 1, () => true)
  expect(judged).toMatchObject({ grade: 'mistake', candidates: [{ points: [at(2)] }, {}, {}, {}, {}] })
})
