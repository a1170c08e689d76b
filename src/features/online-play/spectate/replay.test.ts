import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { FeaturedGame } from './featured-service.ts'
import { Replay } from './replay.ts'

const points = [
  [0, 1],
  [0, 0],
  [1, 0],
] as const

/** Black takes the white stone in the corner with the third move. */
const gameWith = (thinkMs: readonly number[]): FeaturedGame => ({
  summary: {
    id: 'g',
    boardSize: 9,
    black: { displayName: '', deleted: false },
    white: { displayName: '', deleted: false },
    moveCount: points.length,
    finalPosition: '',
  },
  record: {
    size: 9,
    rules: 'chinese',
    komi: 7.5,
    firstStones: [],
    firstPlayer: 'black',
    moves: points.map(([column, row], index) => ({ color: index % 2 ? 'white' : 'black', point: { column, row } })),
  },
  moves: thinkMs.map((time) => ({ thinkMs: time, thinkMsExact: true, clocks: undefined })),
})

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('plays by itself at the pace of the players, shortens long thoughts, and stops at the end', () => {
  const replay = new Replay(gameWith([1000, 25_000, 0]))
  replay.toggleAutoplay()
  vi.advanceTimersByTime(999)
  expect(replay.cursor).toBe(0)
  vi.advanceTimersByTime(1)
  expect([replay.cursor, replay.longThinkMs]).toEqual([1, 25_000])
  replay.changeSpeed()
  replay.changeSpeed()
  expect(replay.speed).toBe(4)
  vi.advanceTimersByTime(2500)
  expect([replay.cursor, replay.longThinkMs]).toEqual([2, undefined])
  // Where no time is known a move comes all the same.
  vi.advanceTimersByTime(375)
  expect([replay.cursor, replay.autoplay]).toEqual([3, false])
  expect(replay.position.stones).toHaveLength(2)

  replay.toggleAutoplay()
  expect([replay.cursor, replay.autoplay]).toEqual([0, true])
})

it('goes on from where somebody has jumped to', () => {
  const replay = new Replay(gameWith([1000, 1000, 1000]))
  replay.toggleAutoplay()
  vi.advanceTimersByTime(500)
  replay.go(1)
  vi.advanceTimersByTime(999)
  expect(replay.cursor).toBe(1)
  vi.advanceTimersByTime(1)
  expect(replay.cursor).toBe(2)
  replay.go(-4)
  expect([replay.cursor, replay.autoplay]).toEqual([0, true])
  replay.go(99)
  expect([replay.cursor, replay.autoplay]).toEqual([3, false])
})
