import { expect, test } from 'vitest'
import type { RecordMove } from './game-record.ts'
import { LocalGame, type LocalGameSettings } from './local-game.ts'
import { opponentOf, type StoneColor } from './stone.ts'

const nine: LocalGameSettings = { size: 9, handicap: 0, rules: 'chinese', komi: 7.5 }

/** "ee" is a stone in the middle, "--" a pass; the sides take turns. */
function movesOf(text: string, first: StoneColor = 'black'): RecordMove[] {
  let color = opponentOf(first)
  return text.split(' ').map((name) => {
    color = opponentOf(color)
    const [column, row] = [...name].map((letter) => letter.charCodeAt(0) - 97) as [number, number]
    return name === '--' ? { color } : { color, point: { column, row } }
  })
}

/** A wall down the middle: black has the left four lines, white the right four and the middle one between. */
const walls = 'da fa db fb dc fc dd fd de fe df ff dg fg dh fh di fi'

test('two passes end a game with a count in which a region between the colours belongs to nobody', () => {
  const game = LocalGame.replay(nine, movesOf(`${walls} -- --`))
  expect([game.isFinished, game.winner, game.points]).toEqual([true, 'white', { black: 36, white: 43.5 }])
  expect(() => LocalGame.replay(nine, movesOf(`${walls} -- --`), 'black')).toThrow('Result conflicts with passes')
  const japanese = LocalGame.replay({ ...nine, rules: 'japanese', komi: 0 }, movesOf(`${walls} -- --`))
  expect([japanese.points, japanese.winner]).toEqual([{ black: 27, white: 27 }, undefined])
})

test('stones that are named dead with the last pass are off the board when it is counted', () => {
  const dead = [{ column: 8, row: 8 }]
  const count = (rules: LocalGameSettings['rules']) =>
    LocalGame.replay({ ...nine, rules, komi: 0 }, movesOf(`${walls} ii -- --`), undefined, dead).points
  expect([count('chinese'), count('japanese')]).toEqual([
    { black: 36, white: 36 },
    { black: 27, white: 28 },
  ])
})

test.each([
  ['chinese', 'ee -- --', true],
  ['aga', 'ee -- --', false],
  ['aga', '-- --', true],
  ['ing', 'ee -- -- --', false],
  ['ing', 'ee -- -- -- --', true],
] as const)('under %s rules %s ends the game: %s', (rules, text, isOver) => {
  const game = LocalGame.replay({ ...nine, rules }, movesOf(text))
  expect([game.isFinished, game.winner, game.points]).toEqual([isOver, undefined, undefined])
})

test('a game given up has a winner from the eleventh move on', () => {
  const stones = movesOf('aa ab ac ad ae af ag ah ai ba bc'.replace('ac', 'cc'))
  expect(LocalGame.replay(nine, stones.slice(0, 10), 'black').winner).toBeUndefined()
  expect(LocalGame.replay(nine, stones, 'black').winner).toBe('white')
})

test.each([
  ['Invalid teaching game turn', { ...nine, handicap: 2 }, 'ee'],
  ['Invalid teaching game turn', nine, '-- -- ee'],
  ['Invalid teaching game move', nine, 'ee ee'],
])('%s', (message, settings, text) => {
  expect(() => LocalGame.replay(settings, movesOf(text))).toThrow(message)
})

test('moves are taken back with what they captured, and a ko is as it was', () => {
  const game = LocalGame.replay(nine, movesOf('ba ca ab db bc cc -- bb cb'))
  expect(game.moves.at(-1)!.captured).toEqual([{ column: 1, row: 1 }])
  expect(game.play({ column: 1, row: 1 })).toBe(false)
  expect(game.takeBack(2)).toBe(true)
  expect([game.toPlay, game.board.stoneAt(1, 1), game.moves.length]).toEqual(['white', undefined, 7])
  expect(game.play({ column: 1, row: 1 })).toBe(true)
  expect(game.takeBack(9)).toBe(false)
})
