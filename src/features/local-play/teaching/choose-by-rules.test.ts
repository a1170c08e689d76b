import { expect, test } from 'vitest'
import type { OfflineAiLevel } from '#core/engine/weights/grades.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { stones } from '#core/go/fixtures/board-picture.ts'
import type { StoneColor } from '#core/go/stone.ts'
import { chooseByRules } from './choose-by-rules.ts'

const levels: readonly OfflineAiLevel[] = ['beginner', 'intermediate', 'advanced']

/** All that a coach of this level may answer here. */
function choices(position: BoardPosition, color: StoneColor, level: OfflineAiLevel): string[] {
  const found = Array.from({ length: 50 }, (_, index) => {
    const point = chooseByRules(position, color, level, () => index / 50)
    return point ? `${point.column},${point.row}` : 'none'
  })
  return [...new Set(found)].sort()
}

const choicesOfAll = (position: BoardPosition, color: StoneColor = 'black') =>
  levels.map((level) => choices(position, color, level))

test('opens on star points, the stronger the surer', () => {
  expect(choicesOfAll(new BoardPosition(9))).toEqual([
    ['2,2', '2,6', '4,4', '6,2', '6,6'],
    ['2,2', '4,4', '6,6'],
    ['4,4'],
  ])
  const oneStone = new BoardPosition(19, { stones: [{ column: 3, row: 3, color: 'black' }] })
  expect(choices(oneStone, 'white', 'advanced')).toEqual(['15,3'])
})

test('captures first, and else does what is urgent', () => {
  const capture = new BoardPosition(5, { stones: stones('.XO..', 'XO...', 'O....') })
  expect(choicesOfAll(capture, 'white')).toEqual([['0,0'], ['0,0'], ['0,0']])
  const atari = new BoardPosition(9, { stones: stones('XO.......', '.O.......') })
  expect(choicesOfAll(atari)).toEqual([['0,1'], ['0,1'], ['0,1']])
})

test('takes no ko back at once', () => {
  const ko = new BoardPosition(5, { stones: stones('.XO..', 'XO.O.', '.XO..') })
  ko.placeStoneCaptures(2, 1, 'black')
  expect(choicesOfAll(ko, 'white').flat()).not.toContain('1,1')
  const later = new BoardPosition(5, { stones: ko.listPlacedStones() })
  expect(choicesOfAll(later, 'white')).toEqual([['1,1'], ['1,1'], ['1,1']])
})

test.each(['chinese', 'ing'] as const)('has no move where only suicide is left (%s)', (rules) => {
  const eyes = new BoardPosition(5, { rules, stones: stones('.XXXX', 'XXXXX', 'XXXXX', 'XXXXX', 'XXXX.') })
  expect(choicesOfAll(eyes, 'white')).toEqual([['none'], ['none'], ['none']])
})
