import { expect, it } from 'vitest'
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
  why: { reason: 'value', stones: [] },
})
const numbers = (moves: readonly ReviewKeyMove[]) => moves.map(({ moveNumber }) => moveNumber)

it('shows the three moves that count, where the game turned among them, in the order of the game', () => {
  const moves = [keyMove(2, 9), keyMove(4, 3), keyMove(5, 40), keyMove(8, 1), keyMove(10, 5), keyMove(12, 7)]
  expect(numbers(movesToLookAt(moves, { viewer: 'white', turningPoint: 8 }))).toEqual([2, 8, 12])
  expect(numbers(movesToLookAt(moves, {}))).toEqual([2, 5, 12])
  expect(movesToLookAt([], { viewer: 'black' })).toEqual([])
})

it('tells what can be seen on the board before what one has to believe', () => {
  const stone = { column: 1, row: 1 }
  const detail = { kind: 'wrongArea', bestArea: [], capturable: [stone], savable: [], endangered: [stone] } as const
  expect(whyOf(detail)).toEqual({ reason: 'take', stones: [stone] })
  expect(whyOf({ ...detail, savable: [stone, stone] }).reason).toBe('save')
  expect(whyOf({ ...detail, capturable: [], endangered: [] })).toEqual({ reason: 'elsewhere', stones: [] })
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
