import { expect, test } from 'vitest'
import { BoardPosition } from '../go/board-position.ts'
import type { BoardPoint } from '../go/stone.ts'
import type { Line } from './analysis.ts'
import {
  betterLines,
  isBestMove,
  isMistake,
  type JudgedMove,
  judgeMove,
  judgeTogether,
  suspectsAmong,
} from './judged-move.ts'
import { classifyKeyMove } from './key-move.ts'

const at = (column: number, row: number): BoardPoint => ({ column, row })
const candidate = (column: number, row: number, rest: Partial<Line> = {}): Line => ({
  points: [at(column, row)],
  visits: 20,
  ...rest,
})

const thought = (winrateBlack: number, scoreLeadBlack: number, candidates: readonly Line[] = []) => ({
  visits: 50,
  winrateBlack,
  scoreLeadBlack,
  moves: candidates,
})

test('a move that the engine had looked at is judged within one search', () => {
  const considered = [
    candidate(2, 2, { winrateBlack: 0.3, scoreLeadBlack: -4 }),
    candidate(4, 4, { winrateBlack: 0.36, scoreLeadBlack: -3 }),
  ]
  const move = { color: 'white' as const, point: at(4, 4) }
  const assessed = judgeMove(9, 2, move, thought(0.3, -4, considered), thought(0.9, 9))
  expect(assessed).toMatchObject({ grade: 'inaccuracy', scoreLoss: 1, after: { winrateBlack: 0.9 } })
  expect(isBestMove(assessed)).toBe(false)
  expect(assessed.winrateLoss).toBeCloseTo(0.06)
  expect(judgeMove(9, 2, { color: 'white' }, thought(0.3, -4, considered), thought(0.4, -2)).grade).toBe('mistake')
  const [best, played] = considered
  const hardlySeen = [best!, { ...played!, visits: 14 }]
  expect(judgeMove(9, 2, move, thought(0.3, -4, hardlySeen), thought(0.9, 9)).grade).toBe('blunder')
})

test('nobody is blamed for the best move, though more was hoped of it, but it is worth a closer look', () => {
  const best = candidate(4, 4, { winrateBlack: 0.6, scoreLeadBlack: 4 })
  const move = { color: 'black' as const, point: at(4, 4) }
  const judged = judgeMove(9, 1, move, thought(0.9, 12, [best]), thought(0.6, 4))
  expect(judged.grade).toBe('good')
  expect(suspectsAmong(9, [judged])).toMatchObject([{ moveNumber: 1 }])
})

/** A move of black's with the engine's candidates as [column, row, lead]. */
const mistakeWith = (played: BoardPoint, ...candidates: readonly (readonly [number, number, number])[]): JudgedMove => {
  const thoughts = candidates.map(([x, y, scoreLeadBlack]) => candidate(x, y, { scoreLeadBlack, winrateBlack: 0.6 }))
  return judgeMove(9, 5, { color: 'black', point: played }, thought(0.6, 5, thoughts), thought(0.2, -9))
}

test('what a mistake missed is the best move and those about as good, never the mistake itself', () => {
  const move = mistakeWith(at(0, 0), [0, 0, 5], [6, 6, 5], [5, 6, 4], [2, 2, 3])
  const guess = candidate(7, 7, { scoreLeadBlack: 5, visits: 4 })
  const points = betterLines({ ...move, candidates: [...move.candidates, guess] }).map((line) => line.points[0])
  expect(points).toEqual([at(6, 6), at(5, 6)])
})

test('a mistake is told from others by where the better moves were', () => {
  const board = new BoardPosition(9, { stones: [{ ...at(4, 4), color: 'black' }] })
  const kindOf = (move: JudgedMove) => classifyKeyMove(move, { board }).kind
  expect(kindOf(mistakeWith(at(0, 0), [6, 6, 5], [6, 5, 4.5], [5, 6, 4], [2, 2, 0]))).toBe('wrongArea')
  expect(kindOf(mistakeWith(at(7, 7), [6, 6, 5], [6, 5, 4.5], [5, 6, 4], [2, 2, 0]))).toBe('wrongPoint')
  const onlyMove = mistakeWith(at(0, 0), [6, 6, 5], [2, 2, -3], [3, 2, -4])
  expect(kindOf(onlyMove)).toBe('onlyMove')
  expect(kindOf({ ...onlyMove, scoreLoss: 7 })).toBe('wrongArea')
  expect(kindOf(mistakeWith(at(6, 6), [6, 5, 5], [6, 6, 4]))).toBe('general')
  const [first, ...rest] = mistakeWith(at(0, 0), [6, 6, 5]).candidates
  expect(kindOf({ ...mistakeWith(at(0, 0)), candidates: [{ ...first!, visits: 19 }, ...rest] })).toBe('insufficient')
})

test('stones in atari that the mistake left behind are marked', () => {
  // White has just put two black stones into atari; black plays elsewhere in place of running.
  const black = [at(2, 2), at(3, 2)]
  const white = [at(1, 2), at(2, 1), at(3, 1), at(4, 2)]
  const lastPoint = at(2, 3)
  const stones = [
    ...black.map((point) => ({ ...point, color: 'black' as const })),
    ...white.map((point) => ({ ...point, color: 'white' as const })),
  ]
  const earlier = new BoardPosition(9, { stones })
  const board = new BoardPosition(9, { stones: [...stones, { ...lastPoint, color: 'white' }] })
  const detail = classifyKeyMove(mistakeWith(at(8, 8), [3, 3, 5]), { board, earlier, lastPoint })
  expect(detail).toMatchObject({ kind: 'missedUrgent', savable: [at(2, 2), at(3, 2)], endangered: [] })
})

test('a point that is missed again and again is one mistake, where it lost the game or was worth most', () => {
  const missing = (moveNumber: number, scoreLoss: number, point: BoardPoint): JudgedMove => ({
    ...mistakeWith(point, [6, 6, 5]),
    moveNumber,
    after: { winrateBlack: 0.58 },
    winrateLoss: 0.02,
    scoreLoss,
    grade: 'mistake',
  })
  const named = (...moves: JudgedMove[]) =>
    judgeTogether(moves)
      .filter(isMistake)
      .map(({ moveNumber }) => moveNumber)
  expect(named(missing(1, 4, at(0, 0)), missing(3, 9, at(1, 0)), missing(5, 6, at(2, 0)))).toEqual([3])
  const losing = { ...missing(5, 6, at(2, 0)), after: { winrateBlack: 0.1 } }
  expect(named(missing(1, 9, at(0, 0)), losing, missing(7, 9, at(3, 0)))).toEqual([5])
  const taken = { ...missing(2, 0, at(6, 6)), color: 'white' as const, grade: 'good' as const }
  expect(named(missing(1, 4, at(0, 0)), taken, missing(3, 9, at(1, 0)))).toEqual([1, 3])
})
