import { expect, it } from 'vitest'
import { classifyKeyMove } from '#core/engine/key-move.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { parseBoardText } from '#core/go/notation.ts'
import type { BoardPoint, StoneColor } from '#core/go/stone.ts'
import { spreadFlags } from '#ui/kit/charts/game-curve.tsx'
import type { ReviewKeyMove } from '../analysis.ts'
import { whyOf } from '../why.ts'
import { biggestMistakeOf, candidateFigures, movesToLookAt, standingOf } from './records.ts'

const keyMove = (moveNumber: number, scoreLoss: number): ReviewKeyMove => ({
  moveNumber,
  color: moveNumber % 2 ? 'black' : 'white',
  before: {},
  after: {},
  winrateLoss: 0,
  scoreLoss,
  grade: 'mistake',
  candidates: [],
  punishment: [],
  rechecked: true,
  why: { reason: 'value', stones: [], count: 0 },
})
const numbers = (moves: readonly ReviewKeyMove[]) => moves.map(({ moveNumber }) => moveNumber)

it('shows the three moves that count, where the game turned among them, in the order of the game', () => {
  const moves = [keyMove(2, 9), keyMove(4, 3), keyMove(5, 40), keyMove(8, 1), keyMove(10, 5), keyMove(12, 7)]
  expect(numbers(movesToLookAt(moves, { viewer: 'white', turningPoint: 8 }))).toEqual([2, 8, 12])
  expect(numbers(movesToLookAt(moves, {}))).toEqual([2, 5, 12])
  expect(movesToLookAt([], { viewer: 'black' })).toEqual([])
})

it('tells what can be seen on the board before what one has to believe', () => {
  // Seven white stones and, in another corner, a single one can be taken.
  const text = ['WWWWWWW..', 'BBBBBBB.W', '.......WW', ...Array(4).fill('.........'), 'B........', 'W........'].join('')
  const board = new BoardPosition(9, { stones: parseBoardText(9, text)! })
  const whyBetter = (better: readonly BoardPoint[], color: StoneColor = 'black') => {
    const candidates = better.map((point) => ({ points: [point], visits: 50, winrateBlack: 0.9, scoreLeadBlack: 20 }))
    const move = { color, point: { column: 4, row: 5 }, candidates }
    return whyOf(classifyKeyMove(move, { board }), move, board)
  }
  const [many, one, none] = [
    { column: 7, row: 0 },
    { column: 1, row: 8 },
    { column: 6, row: 7 },
  ] as const
  expect(whyBetter([many, one])).toMatchObject({ reason: 'take', count: 7, stones: { length: 6 } })
  expect(whyBetter([one, many])).toMatchObject({ reason: 'take', count: 1, stones: [{ column: 0, row: 8 }] })
  expect(whyBetter([many], 'white')).toMatchObject({ reason: 'save', count: 7 })
  // That another good move takes some is nothing to say of this one.
  expect(whyBetter([none, many]).reason).not.toBe('take')
})

it('says who is ahead only when somebody is', () => {
  expect(standingOf(0.55)).toEqual({ standing: 'even' })
  expect(standingOf(0.3)).toEqual({ standing: 'ahead', leader: 'white' })
  expect(standingOf(0.97)).toEqual({ standing: 'far', leader: 'black' })
})

it('gives a better move its figures as black sees them', () => {
  expect(candidateFigures({ winrateBlack: 0.5734, scoreLeadBlack: 3.4 })).toBe('57% +3.4')
  expect(candidateFigures({ scoreLeadBlack: -0.04 })).toBe('-0.0')
  expect(candidateFigures({})).toBe('')
})

it('names the first of the greatest mistakes, by what the list is sorted by', () => {
  const moves = [keyMove(3, 2), { ...keyMove(5, 9), winrateLoss: 0.1 }, { ...keyMove(7, 9), winrateLoss: 0.4 }]
  expect(biggestMistakeOf(moves, true)?.moveNumber).toBe(5)
  expect(biggestMistakeOf(moves, false)?.moveNumber).toBe(7)
})

it('keeps flags a finger apart and on the curve', () => {
  for (const wanted of [
    [0, 1, 2],
    [98, 99, 100],
    [50, 51, 52],
    [10, 50, 90],
  ]) {
    const places = spreadFlags(wanted)
    expect(Math.min(...places)).toBeGreaterThanOrEqual(7)
    expect(Math.max(...places)).toBeLessThanOrEqual(93)
    const gaps = places.slice(1).map((place, index) => place - places[index]!)
    expect(Math.min(...gaps)).toBeGreaterThanOrEqual(16)
  }
})
