import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { MovePlacement } from './move-placement.ts'
import { classifySwipe, type MovePlacementMode } from './touch/placement-gesture.ts'

function placementIn(mode: MovePlacementMode | null) {
  const played: string[] = []
  const haptics = { play: vi.fn() }
  const placement = new MovePlacement((column, row) => played.push(`${column},${row}`), haptics, mode)
  return { placement, played, haptics }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('without a mode a tap plays at once', () => {
  const { placement, played } = placementIn(null)
  placement.tap(3, 4)
  expect(played).toEqual(['3,4'])
  expect(placement.pending).toBeNull()
})

test('a chosen point waits for its confirmation and moves with the next tap', () => {
  const { placement, played } = placementIn('confirm')
  placement.tap(3, 4)
  placement.tap(3, 4)
  placement.tap(5, 6)
  expect(played).toEqual([])
  placement.confirmPending()
  placement.confirmPending()
  expect(played).toEqual(['5,6'])
})

test('where it may, a second tap plays beside the button, however late', () => {
  const { placement, played } = placementIn('confirm')
  placement.playsSecondTap = true
  placement.tap(3, 4)
  placement.tap(5, 6)
  vi.advanceTimersByTime(60_000)
  placement.tap(5, 6)
  expect([played, placement.pending]).toEqual([['5,6'], null])
})

test('a second tap within 450 ms plays; a later one starts over', () => {
  const { placement, played } = placementIn('doubleTap')
  placement.tap(3, 4)
  vi.advanceTimersByTime(451)
  placement.tap(3, 4)
  expect(played).toEqual([])
  vi.advanceTimersByTime(450)
  placement.tap(3, 4)
  expect(played).toEqual(['3,4'])

  placement.tap(3, 4)
  placement.tap(4, 4)
  expect(played).toEqual(['3,4'])
  expect(placement.pending).toEqual({ column: 4, row: 4 })
})

test('a swipe adds up, clicks once and plays when the finger leaves', () => {
  const { placement, played, haptics } = placementIn('swipe')
  placement.swipeStart()
  placement.swipeUpdate({ x: 0, y: 90 })
  expect(placement.dragging).toBe(false)

  placement.tap(3, 4)
  placement.swipeStart()
  placement.swipeUpdate({ x: 2, y: 30 })
  expect(placement.outcome).toBe('none')
  placement.swipeUpdate({ x: 2, y: 30 })
  placement.swipeUpdate({ x: 0, y: 5 })
  expect(placement.outcome).toBe('confirm')
  expect(haptics.play).toHaveBeenCalledTimes(1)
  expect(played).toEqual([])
  placement.swipeEnd({ x: 0, y: 0 })
  expect(played).toEqual(['3,4'])
})

test('an upward swipe takes the point back, a cancelled one leaves it', () => {
  const { placement, played } = placementIn('swipe')
  placement.tap(3, 4)
  placement.swipeStart()
  placement.swipeUpdate({ x: 0, y: 60 })
  placement.swipeCancel()
  expect(placement.pending).not.toBeNull()
  placement.swipeStart()
  placement.swipeUpdate({ x: 0, y: -25 })
  placement.swipeEnd({ x: 0, y: -400 })
  expect(placement.pending).toBeNull()
  expect(played).toEqual([])
})

test('another mode forgets the chosen point', () => {
  const { placement } = placementIn('confirm')
  placement.tap(3, 4)
  placement.setMode('swipe')
  expect(placement.pending).toBeNull()
})

test.each([
  [10, 47, null, null, 'none'],
  [10, 48, null, null, 'confirm'],
  [0, -48, null, null, 'cancel'],
  [40, 47, 0, 2000, 'none'],
  [0, 25, 0, 400, 'confirm'],
  [0, 25, 0, -400, 'none'],
  [0, 50, 0, -400, 'confirm'],
  [0, 30, 500, 400, 'none'],
  [0, 19, 0, 900, 'none'],
  [0, 0, 0, 0, 'none'],
] as const)('a drag of %d, %d at %d, %d is %s', (dx, dy, velocityX, velocityY, outcome) => {
  expect(classifySwipe(dx, dy, velocityX, velocityY)).toBe(outcome)
})
