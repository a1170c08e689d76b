import { expect, test } from 'vitest'
import type { Move, StoneColor } from '#core/go/stone.ts'
import { type BoardPosture, boardChange, isNewPosture } from './change.ts'
import { type BoardEffect, effectPhase } from './effect.ts'

const stone = (column: number, row: number, color: StoneColor = 'black'): Move => ({ column, row, color })

const still: BoardPosture = {
  stones: [],
  marks: [],
  lastMove: null,
  layers: [],
  layersKey: undefined,
  placementAnimation: 'current',
  removalAnimation: 'current',
}

const effect = (target: string, more: Partial<BoardEffect> = {}): BoardEffect => ({
  id: target,
  kind: 'point-pulse',
  target,
  points: [{ column: 8, row: 8 }],
  delayMs: 0,
  durationMs: 100,
  repeat: 1,
  tone: 'neutral',
  intensity: 'normal',
  ...more,
})

test('a capture: what came, what went, and how long it shows', () => {
  const before = [stone(0, 0, 'white'), stone(1, 0, 'white'), stone(5, 5, 'white')]
  const after = { ...still, stones: [stone(2, 0), stone(5, 5, 'black')], removalAnimation: 'shrink' }
  const change = boardChange(before, after)
  expect(change.added).toEqual([stone(2, 0)])
  expect(change.removed).toEqual([stone(0, 0, 'white'), stone(1, 0, 'white')])
  expect(change.placement).toBeNull()
  expect(change.removal).toBe('shrink')
  expect(change.duration).toBe(420)
})

test('effects find their points in the change', () => {
  const layers = ['added-stones', 'removed-stones', 'marks', 'last-move', 'explicit'].map((target) => effect(target))
  const change = boardChange([stone(0, 0)], {
    ...still,
    stones: [stone(1, 1)],
    marks: [{ column: 2, row: 2, type: 'circle' }],
    layers,
  })
  expect(change.effects.map(({ points }) => points.map(({ column }) => column))).toEqual([[1], [0], [2], [], [8]])
})

test('the change lasts as long as its longest effect', () => {
  const layers = [effect('last-move', { delayMs: 500, durationMs: 400, repeat: 2 }), effect('marks')]
  expect(boardChange([], { ...still, layers }).duration).toBe(1300)
  expect(boardChange([], still).duration).toBe(0)
})

test('equal lists built anew start nothing again', () => {
  const build = () => ({ ...still, stones: [stone(1, 1)], layers: [effect('marks')], layersKey: 'a' })
  expect(isNewPosture(build(), build())).toBe(false)
  expect(isNewPosture(build(), { ...build(), layersKey: 'b' })).toBe(true)
  expect(isNewPosture(build(), { ...build(), stones: [stone(1, 1, 'white')] })).toBe(true)
})

test.each([
  [499, null],
  [500, 0],
  [700, 0.5],
  [1100, 0.5],
  [1300, 1],
  [1301, null],
])('an effect that waits 500 ms and runs twice for 400 ms is at %d ms in phase %s', (elapsed, phase) => {
  expect(effectPhase(effect('marks', { delayMs: 500, durationMs: 400, repeat: 2 }), elapsed)).toBe(phase)
})
