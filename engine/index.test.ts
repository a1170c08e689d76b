import { beforeAll, expect, test } from 'vitest'
import { currentWeights } from '../tools/engine-weights/current.ts'
import {
  kg_analyze,
  kg_create,
  kg_debug_state,
  kg_destroy,
  kg_genmove,
  kg_interrupt,
  kg_last_error,
  kg_ownership,
  kg_play,
  kg_reset,
  kg_undo,
} from './index.ts'

const weights = currentWeights()
const textOf = (buffer: Uint8Array) => new TextDecoder().decode(buffer.subarray(0, buffer.indexOf(0)))

let engine = 0
beforeAll(async () => {
  engine = await kg_create(weights, null, 2, 16, new Uint8Array(2048))
  return () => kg_destroy(engine)
})

test.each([
  ['cut short', weights.slice(0, -10), 'The weights file is damaged: it cannot be unpacked'],
  ['with a changed byte', weights.with(50, weights[50]! ^ 1), 'The weights file is damaged: it cannot be unpacked'],
  ['empty', new Uint8Array(), 'The weights file is damaged: it cannot be unpacked'],
])('refuses a weights file that is %s', async (_, file, message) => {
  const error = new Uint8Array(2048)
  expect(await kg_create(file, null, 2, 16, error)).toBe(0)
  expect(textOf(error)).toBe(message)
})

test('refuses what makes no sense and says why', () => {
  expect(kg_reset(engine, 9, 7.5, 'house rules')).not.toBe(0)
  expect(kg_last_error(engine)).toBe('Unknown rules: house rules')
  expect(kg_reset(engine, 9, 7.5, 'chinese')).toBe(0)
  expect(kg_play(engine, 1, 4, 4)).toBe(0)
  expect(kg_play(engine, 2, 4, 4)).not.toBe(0)
  expect(kg_last_error(engine)).toBe('Illegal move at 4, 4: occupied')
  expect(kg_undo(engine)).toBe(0)
  expect(kg_undo(engine)).not.toBe(0)
  expect(kg_play(engine + 1, 1, 4, 4)).not.toBe(0)
})

test('looks at a game under rules that would have refused some of its moves', async () => {
  kg_reset(engine, 9, 7.5, 'chinese')
  // Black fills the last liberty of two stones in the corner, and plays there again.
  const black = [0, 72, 63, 9, 0]
  const white = [1, 10, 18, 40]
  for (const [turn, stone] of black.entries()) {
    expect(kg_play(engine, 1, stone % 9, Math.floor(stone / 9))).toBe(0)
    const answer = white[turn]
    if (answer) expect(kg_play(engine, 2, answer % 9, Math.floor(answer / 9))).toBe(0)
  }
  expect(await kg_analyze(engine, 2, 10, 0, 1, new Uint8Array(512 + 4096))).toBe(0)
})

test('an analysis fits its buffer, and its numbers go together', async () => {
  kg_reset(engine, 9, 7.5, 'chinese')
  const buffer = new Uint8Array(3 * 512 + 4096)
  expect(await kg_analyze(engine, 1, 100, 0, 3, buffer)).toBe(0)
  const analysis = JSON.parse(textOf(buffer))
  expect(analysis.visits).toBe(100)
  expect(analysis.moves).toHaveLength(3)
  for (const move of analysis.moves) {
    expect(move.pv.slice(0, 2)).toEqual([move.x, move.y])
    expect(move.winrateBlack).toBeGreaterThan(0)
    expect(move.winrateBlack).toBeLessThan(1)
  }
})

test('an interrupt ends a search at once, and the engine goes on', async () => {
  kg_reset(engine, 19, 7.5, 'chinese')
  const move = new Int32Array(3)
  const search = kg_genmove(engine, 1, 1_000_000, 60, move)
  expect(await kg_ownership(engine, 1, 10, 1, new Float32Array(361), new Float64Array(2))).not.toBe(0)
  expect(kg_reset(engine, 9, 7.5, 'chinese')).not.toBe(0)
  await new Promise((resolve) => setTimeout(resolve, 100))
  const asked = performance.now()
  kg_interrupt(engine)
  expect(await search).toBe(0)
  expect(performance.now() - asked).toBeLessThan(5000)
  expect(kg_debug_state(engine, new Uint8Array(4096))).toBe(0)
  expect(kg_play(engine, 2, move[0]!, move[1]!)).not.toBe(0)
})
