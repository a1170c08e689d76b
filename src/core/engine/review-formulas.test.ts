import { expect, test } from 'vitest'
import { accuracyOf, decidingMove, gamePhaseOf, rankBucketOf, severityOf } from './review-formulas.ts'

test('the phases of a game follow the size of its board', () => {
  const cases = [
    [9, 9, 'opening'],
    [9, 10, 'middleGame'],
    [9, 37, 'endgame'],
    [13, 19, 'opening'],
    [13, 75, 'middleGame'],
    [13, 76, 'endgame'],
    [19, 40, 'opening'],
    [19, 161, 'endgame'],
  ] as const
  for (const [size, move, phase] of cases) expect([size, move, gamePhaseOf(size, move)]).toEqual([size, move, phase])
})

test('a move that loses nothing is perfect, and each loss counts for less than the one before', () => {
  expect(accuracyOf(0.0005)).toBe(100)
  expect(accuracyOf(0.25)).toBeCloseTo(36.79, 2)
})

test('who has no win rate left to lose still loses points', () => {
  expect(accuracyOf(0, 0.5)).toBe(100)
  expect(accuracyOf(0.001, 8)).toBeLessThan(5)
})

test('a rank is guessed only from enough moves on the large board', () => {
  const measured = (moves: number, pointsLost: number) => ({ moves, pointsLost })
  expect(rankBucketOf(13, measured(60, 1))).toBeUndefined()
  expect(rankBucketOf(19, measured(39, 1))).toBeUndefined()
  expect(rankBucketOf(19, measured(40, 0.15))).toBe('dan1')
  expect(rankBucketOf(19, measured(40, 2.6))).toBe('kyu15')
})

test('win rate or points make a mistake, whichever is worse', () => {
  expect(severityOf(0.05)).toBe('inaccuracy')
  expect(severityOf(0.2)).toBe('blunder')
  expect(severityOf(0.19, 6)).toBe('blunder')
  expect(severityOf(0.04, 0.9)).toBeUndefined()
})

test('the deciding move is the last one that the loser could have done without', () => {
  const mistakes =
    (...numbers: number[]) =>
    (move: number) =>
      numbers.includes(move)
  expect(decidingMove([0.5, 0.3, 0.6, 0.2, 0.1], 'black', mistakes(1, 3))).toBe(3)
  expect(decidingMove([0.5, 0.45, 0.4], 'black', mistakes())).toBeUndefined()
  expect(decidingMove([0.5, 0.6], 'black', mistakes())).toBeUndefined()
  // Who is nearly even afterwards has not lost the game with that move.
  expect(decidingMove([0.5, 0.53, 0.46, 0.3], 'black', mistakes(2))).toBeUndefined()
})
