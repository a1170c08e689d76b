import { expect, test } from 'vitest'
import type { JudgedGame, JudgedMove } from '#core/engine/judged-move.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import type { BoardPoint } from '#core/go/stone.ts'
import { playLine } from './review-board.ts'
import { summarizeGameReview } from './summary.ts'

const at = (column: number, row: number): BoardPoint => ({ column, row })

test('the summary tells finds and runs of good moves', () => {
  const find = (moveNumber: number, gap: number): JudgedMove => ({
    moveNumber,
    color: 'black',
    point: at(4, 4),
    before: { winrateBlack: 0.6 },
    after: { winrateBlack: 0.6 },
    winrateLoss: 0,
    grade: 'good',
    candidates: [0, gap].map((less) => ({
      points: [at(4, 4)],
      visits: 20,
      winrateBlack: 0.6 - less,
      scoreLeadBlack: 0,
    })),
    punishment: [],
    rechecked: false,
  })
  const analysis: JudgedGame = { winRates: [], moves: [1, 3, 5].map((n) => find(n, n / 20)) }
  const game = { size: 9, firstStones: [], moves: analysis.moves }
  const { black, white } = summarizeGameReview(analysis, game, undefined)
  expect(black).toMatchObject({
    accuracy: 100,
    matchRate: 100,
    finds: [
      { moveNumber: 5, quality: 'divine' },
      { moveNumber: 3, quality: 'brilliant' },
    ],
    longestRun: { length: 3, first: 1, last: 5 },
  })
  expect(white.accuracy).toBeUndefined()
  // A few moves of a longer game don't tell how well it was played.
  const partly = summarizeGameReview(analysis, { ...game, moves: [...game.moves, { color: 'white' }] }, undefined)
  expect(partly.black).toMatchObject({ accuracy: undefined, byPhase: { opening: undefined }, finds: black.finds })
})

test('a mistake counts though the game was decided, in a phase that was not from its start', () => {
  const move = (moveNumber: number, lead: number, scoreLoss: number): JudgedMove => ({
    moveNumber,
    color: 'black',
    point: at(4, 4),
    before: { winrateBlack: 0.5, scoreLeadBlack: lead },
    after: { winrateBlack: 0.5, scoreLeadBlack: lead - scoreLoss },
    winrateLoss: 0,
    scoreLoss,
    grade: scoreLoss ? 'mistake' : 'good',
    candidates: [],
    punishment: [],
    rechecked: true,
  })
  const moves = [move(11, 0, 0), move(13, -30, 9), move(15, -39, 0), move(41, -39, 9)]
  const { black } = summarizeGameReview({ winRates: [], moves }, { size: 9, firstStones: [], moves }, undefined)
  expect(black.byPhase.middleGame).toBeCloseTo(51, 0)
  expect(black.byPhase.endgame).toBeUndefined()
})

test('a line is played out with its numbers, and ends where the rules refuse it', () => {
  const board = new BoardPosition(9, { stones: [{ ...at(1, 0), color: 'white' }] })
  const { numbers, stones } = playLine(board, 'black', [at(0, 0), at(0, 1), undefined, at(5, 5), at(5, 5), at(6, 6)])
  expect([...numbers]).toEqual([
    ['0,1', 2],
    ['5,5', 4],
  ])
  expect(stones).toHaveLength(3)
})
