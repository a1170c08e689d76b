import { expect, test } from 'vitest'
import { BoardPosition } from '#core/go/board-position.ts'
import { gameRules, gameRulesWireName } from '#core/go/rules.ts'
import { Game } from './game.ts'
import { BLACK, columnOf, EMPTY, PASS, pointAt, rowOf, WHITE } from './points.ts'
import { Random } from './random.ts'
import { RULES } from './rules.ts'

const colourName = (colour: number) => (colour === BLACK ? 'black' : 'white')

/** Small boards are full of captures, kos and repeated positions; the app's own rules say what is right. */
test.each(gameRules)('random games are the same under the app’s rules: %s', (rules) => {
  const random = new Random(7)
  for (const [size, games, length] of [
    [3, 20, 150],
    [4, 20, 200],
    [5, 10, 200],
    [9, 4, 400],
  ] as const) {
    for (let count = 0; count < games; count++) {
      const game = new Game(size, 7.5, RULES[gameRulesWireName(rules)]!)
      const position = new BoardPosition(size, { rules })
      let colour = BLACK
      for (let move = 0; move < length; move++) {
        const point = random.below(12) === 0 ? PASS : pointAt(random.below(size), random.below(size))
        if (point === PASS) {
          position.recordPass(colourName(colour))
          game.play(PASS, colour)
        } else {
          const refusal = game.refusal(point, colour)
          const outcome = position.tryPlayStone(columnOf(point), rowOf(point), colourName(colour))
          expect(refusal).toBe(outcome.rejection)
          if (refusal) continue
          game.play(point, colour)
          expect(game.board.captured).toBe(outcome.captured!.length)
        }
        if (random.below(20) > 0) colour = BLACK + WHITE - colour
      }
      expect(position.listPlacedStones()).toHaveLength(size * size - game.board.emptyCount)
      for (const { column, row, color } of position.listPlacedStones()) {
        expect(colourName(game.board.stones[pointAt(column, row)]!)).toBe(color)
      }
    }
  }
})

test('a move taken back leaves the game as it was before, its forbidden points included', () => {
  const game = new Game(5, 7.5, RULES.chinese!)
  const play = (x: number, y: number, colour: number) => game.play(pointAt(x, y), colour)
  for (const [x, y] of [
    [1, 0],
    [0, 1],
    [1, 2],
  ] as const)
    play(x, y, BLACK)
  for (const [x, y] of [
    [2, 0],
    [3, 1],
    [2, 2],
    [1, 1],
  ] as const)
    play(x, y, WHITE)
  play(2, 1, BLACK)
  expect(game.board.stones[pointAt(1, 1)]).toBe(EMPTY)
  expect(game.refusal(pointAt(1, 1), WHITE)).toBe('ko')
  play(4, 4, WHITE)
  game.undo()
  expect(game.refusal(pointAt(1, 1), WHITE)).toBe('ko')
  expect(game.refusal(pointAt(4, 4), WHITE)).toBeUndefined()
})

test.each([
  ['a game as usual', 'B33 W55 B53', WHITE, -1],
  ['a pass', 'B33 W55 B-- W53', BLACK, -1],
  ['a stone on an empty edge', 'B33 W55 B08 W53', BLACK, -1],
  ['a stone on the edge with others near', 'B22 W55 B01 W53', BLACK, 0],
  ['given stones', 'B22 B66 B26', WHITE, -3],
  ['a position that was set up, with black to move', 'B22 B66 B26 W33 W34', BLACK, 0],
  ['another one, and two moves later', 'W33 W34 B22 B66 W44 B55', WHITE, -1],
])('counts whose stones have done more: %s', (_, line, toMove, ahead) => {
  const game = new Game(9, 7, RULES.chinese!)
  for (const [colour, x, y] of line.split(' ')) {
    game.play(x === '-' ? PASS : pointAt(Number(x), Number(y)), colour === 'B' ? BLACK : WHITE)
  }
  expect(game.stonesAhead(toMove)).toBe(ahead)
})
