import { describe, expect, it } from 'vitest'
import type { BoardRegion } from '#core/go/stone.ts'
import { focusWindow } from './focus-window.ts'
import { problemRegion, turnsToFront, withStarPoint } from './problem-region.ts'

const region = (top: number, left: number, bottom: number, right: number): BoardRegion => ({ top, left, bottom, right })
const stone = (row: number, column: number) => ({ row, column, color: 'black' as const })

describe('a window on a fight', () => {
  it.each([
    ['four stones', [stone(2, 3), stone(3, 3), stone(3, 4), stone(2, 5)], region(0, 2, 4, 6)],
    [
      'six stones in a corner',
      [stone(14, 14), stone(17, 17), stone(14, 17), stone(17, 14), stone(15, 15), stone(16, 16)],
      region(13, 13, 18, 18),
    ],
    ['opposite corners', [stone(0, 0), stone(18, 18)], undefined],
    ['stones off the board only', [stone(19, 19)], undefined],
  ])('shows %s', (_, stones, window) => {
    expect(focusWindow(19, stones)).toEqual(window)
  })
})

describe('the part of the board that a problem shows', () => {
  const problem = {
    boardSize: 19,
    initialStones: [stone(1, 1), stone(30, 30)],
    focusRegion: region(0, 0, 4, 4),
    problemType: 'capture',
  }
  const solutionTree = { preferred: false, children: [{ preferred: true, move: { row: 6, column: 2 }, children: [] }] }

  it('holds its region, its stones and every answer, but nothing off the board', () => {
    expect(problemRegion({ ...problem, solutionTree }, true)).toEqual(region(0, 0, 6, 4))
    expect(problemRegion({ ...problem, focusRegion: region(-3, 25, 4, 14) }, true)).toEqual(region(0, 1, 4, 18))
  })
  it('leaves out wrong moves far away, but shows how one in sight is answered', () => {
    const answered = (row: number, column: number, answer: number) => ({
      preferred: false,
      evaluation: 'refutation',
      move: { row, column },
      children: [{ preferred: true, move: { row: answer, column: 0 }, children: [] }],
    })
    const children = [...solutionTree.children, answered(12, 12, 13), answered(3, 3, 8)]
    expect(problemRegion({ ...problem, solutionTree: { preferred: false, children } }, true)).toEqual(
      region(0, 0, 8, 4),
    )
  })
  it('is all of a small board that lies flat', () => {
    expect(problemRegion({ ...problem, boardSize: 9 }, false)).toBeUndefined()
  })
  it('is all of any board in an opening', () => {
    expect(problemRegion({ ...problem, problemType: 'opening' }, true)).toBeUndefined()
  })
  it('is found by itself where the region says nothing', () => {
    const whole = { ...problem, focusRegion: region(0, 0, 18, 18) }
    expect(problemRegion(whole, false)).toBeUndefined()
    expect(problemRegion(whole, true)).toEqual(region(0, 0, 4, 4))
  })
  it('reaches to the nearest star point of a big board', () => {
    expect(withStarPoint(region(0, 5, 2, 8), 19)).toEqual(region(0, 5, 3, 9))
    expect(withStarPoint(region(0, 0, 4, 4), 19)).toEqual(region(0, 0, 4, 4))
    expect(withStarPoint(region(0, 0, 1, 1), 13)).toEqual(region(0, 0, 1, 1))
  })
  it.each([
    ['top', region(0, 6, 4, 12), 2, 2],
    ['top left corner', region(0, 0, 4, 4), 3, 3],
    ['top right corner', region(0, 14, 4, 18), 1, 1],
    ['right side', region(6, 14, 12, 18), 1, 1],
    ['bottom', region(14, 0, 18, 4), 0, 0],
    ['bottom left corner, upwards', region(8, 0, 18, 4), 0, 3],
    ['bottom right corner, upwards', region(8, 14, 18, 18), 0, 1],
    ['top left corner, along the top', region(0, 0, 4, 9), 3, 2],
    ['middle', region(6, 6, 12, 12), 0, 0],
  ])('lies in front of the player, as large as the view allows: %s', (_, part, inSquare, inFlat) => {
    expect(turnsToFront(part, 19, { width: 390, height: 390 }, 0.035)).toBe(inSquare)
    expect(turnsToFront(part, 19, { width: 390, height: 200 }, 0.035)).toBe(inFlat)
  })
})
