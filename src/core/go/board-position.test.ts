import { describe, expect, it } from 'vitest'
import { BoardPosition, type PositionOptions } from './board-position.ts'
import { stones } from './fixtures/board-picture.ts'
import { type GameRule, gameRules } from './rules.ts'

function board(rows: string[], options: PositionOptions = {}): BoardPosition {
  return new BoardPosition(rows.length, { stones: stones(...rows), ...options })
}

describe('captures', () => {
  it('takes a group that the stone touches on two sides once, in the order of the search', () => {
    const position = board(['.OX..', 'OOX..', 'XX...', '.....', '.....'])
    expect(position.tryPlayStone(0, 0, 'black')).toEqual({
      captured: [
        { column: 1, row: 0 },
        { column: 1, row: 1 },
        { column: 0, row: 1 },
      ],
    })
    expect(position.listPlacedStones()).toHaveLength(5)
  })

  it.each(gameRules)('refuses or removes a stone without liberties by the rules: %s', (rules: GameRule) => {
    const position = board(['.XO..', 'XXO..', 'OO...', '.....', '.....'], { rules })
    const allowed = ['trompTaylor', 'newZealand', 'ing'].includes(rules)
    expect(position.placeStoneCaptures(0, 0, 'black')).toEqual(
      allowed
        ? [
            { column: 0, row: 0 },
            { column: 1, row: 0 },
            { column: 0, row: 1 },
            { column: 1, row: 1 },
          ]
        : undefined,
    )
    expect(position.listPlacedStones()).toHaveLength(allowed ? 4 : 7)
  })
})

describe('repetition', () => {
  const ko = ['.XO..', 'X.XO.', '.XO..', '.....', '.....']

  it('forbids to retake a simple ko until something else was played', () => {
    const position = board(ko, { rules: 'japanese', toPlay: 'white' })
    expect(position.placeStoneCaptures(1, 1, 'white')).toEqual([{ column: 2, row: 1 }])
    expect(position.checkMoveLegality(2, 1, 'black')).toBe('ko')
    position.recordPass('black')
    position.recordPass('white')
    expect(position.checkMoveLegality(2, 1, 'black')).toBeUndefined()
  })

  it.each([
    ['positionalSuperko', 'ko'],
    ['situationalSuperko', undefined],
  ] as const)('under %s a pass between makes the retake: %s', (koRule, answer) => {
    const position = board(ko, { koRule, toPlay: 'black' })
    position.placeStoneCaptures(1, 1, 'white')
    expect(position.checkMoveLegality(2, 1, 'black')).toBe(answer)
    position.recordPass('black')
    position.recordPass('white')
    expect(position.checkMoveLegality(2, 1, 'black')).toBe(answer)
  })

  it('lets copies that share their past go different ways', () => {
    const source = board(ko, { toPlay: 'white' })
    const copies = [BoardPosition.copyBoardFrom(source), BoardPosition.copyBoardFrom(source)]
    for (const position of [...copies, source]) {
      expect(position.placeStoneCaptures(1, 1, 'white')).toHaveLength(1)
      expect(position.checkMoveLegality(2, 1, 'black')).toBe('ko')
    }
  })
})

it('leaves everything as it was after a refused move and after a dry run', () => {
  const position = new BoardPosition(5, {
    stones: stones('.XO..', 'X.XO.', '.XO..').reverse(),
    toPlay: 'white',
  })
  const before = position.listPlacedStones()
  expect(position.tryPlayStone(1, 1, 'white', true).captured).toHaveLength(1)
  expect(position.listPlacedStones()).toEqual(before)
  position.tryPlayStone(1, 1, 'white')
  const after = position.listPlacedStones()
  expect(after.at(-1)).toEqual({ column: 1, row: 1, color: 'white' })
  expect(position.tryPlayStone(2, 1, 'black')).toEqual({ rejection: 'ko' })
  expect(position.tryPlayStone(1, 1, 'black')).toEqual({ rejection: 'occupied' })
  expect(position.tryPlayStone(-1, 0, 'black')).toEqual({ rejection: 'outOfBounds' })
  expect(position.tryPlayStone(0, 5, 'black')).toEqual({ rejection: 'outOfBounds' })
  expect(position.listPlacedStones()).toEqual(after)
})
