import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { randomFrom } from '#core/random.ts'
import { CaptureBoard, CaptureGame, pointAt } from './capture-board.ts'
import { CaptureMatch } from './capture-match.ts'
import { captureLevels, chooseMove } from './capture-player.ts'

const at = (label: string) => pointAt(label.charCodeAt(0) - 97, Number(label[1]))

/** Plays in turn, black first. */
function played(moves: string, goal = 5) {
  const game = new CaptureGame(goal)
  const refusals = moves.split(' ').map((move) => game.play(at(move)))
  return { game, refusal: refusals.at(-1) }
}

test('a game begins with a cross of four stones and 77 free points', () => {
  expect(CaptureBoard.atStart().legalMoves()).toHaveLength(77)
})

test.each([
  // White's stone at e4 is taken from d4, e5 and two more.
  ['the goal ends the game at once', 'f4 a0 e3', 1, { winner: 'black', isOver: true, moveCount: 3 }],
  ['without the goal it goes on', 'f4 a0 e3', 2, { isOver: false, captures: { black: 1, white: 0 } }],
])('%s', (_, moves, goal, expected) => expect(played(moves, goal).game).toMatchObject(expected))

test('a point without liberties is refused, unless the move takes something', () => {
  expect(played('b0 i8 a1 a0').refusal).toBe('noLiberty')
  expect(played('a0 b0 i8 a1').game.captures.white).toBe(1)
})

test('a ko may be taken back one move later', () => {
  // Black takes c1 from b1, white may not retake at once.
  const moves = 'c0 b0 d1 a1 c2 b2 i0 c1 b1'
  expect(played(`${moves} c1`).refusal).toBe('ko')
  expect(played(`${moves} i8 i7 c1`).refusal).toBeUndefined()
})

test('the opponent takes what stands in atari, and its reading lets taps through', async () => {
  const { game } = played('f4 a0 i8 b0')
  // Black to move: the white stone at e4 has one liberty left, at e3.
  const move = await chooseMove(game.board, captureLevels.at(-1)!, randomFrom(1))
  expect(move).toBe(at('e3'))
})

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a game played to its end completes the lesson once, and a failed word can be sent again', async () => {
  const answers = [false, true]
  const complete = vi.fn(async () => answers.shift()!)
  const match = new CaptureMatch(complete, randomFrom(7))
  match.start()
  match.restart('white')
  expect(match.aiThinking).toBe(true)
  await vi.advanceTimersByTimeAsync(2000)
  for (let turn = 0; !match.result && turn < 90; turn++) {
    // The player throws stones away, one after the other.
    const free = Array.from({ length: 81 }, (_, point) => point)
    for (const point of free) if (match.position.canMove) match.play(point % 9, Math.floor(point / 9))
    await vi.advanceTimersByTimeAsync(3000)
  }
  expect(match.result).toEqual({ winner: 'ai', reachedGoal: true })
  expect(match.save).toBe('failed')
  await match.keepCompletion()
  expect(match.save).toBe('saved')
  await match.keepCompletion()
  expect(complete).toHaveBeenCalledTimes(2)
})

test('where the server stays silent, nobody is kept at the end of a game', async () => {
  const match = new CaptureMatch(() => new Promise(() => {}))
  void match.keepCompletion()
  expect(match.save).toBe('saving')
  await vi.advanceTimersByTimeAsync(3000)
  expect(match.save).toBe('saved')
})
