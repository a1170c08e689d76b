import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { BoardGestures, type Contact, type GestureTargets } from './gestures.ts'

const at = (x: number, y: number): Contact => ({
  point: { column: Math.round(x / 20), row: Math.round(y / 20) },
  position: { x, y },
  place: { x: x / 20, y: y / 20 },
})

function gesturesWith(kinds: { preview?: boolean; slide?: boolean; swipe?: boolean } = {}) {
  const log: string[] = []
  const targets: GestureTargets = {
    tap: ({ point }) => log.push(`tap ${point?.column},${point?.row}`),
    preview: kinds.preview
      ? (point) => log.push(point ? `preview ${point.column},${point.row}` : 'preview ends')
      : undefined,
    touch: kinds.slide
      ? (contact) => log.push(contact ? `over ${contact.point?.column},${contact.point?.row}` : 'gone')
      : undefined,
    slide: kinds.slide ? ({ point }) => log.push(`slid to ${point?.column},${point?.row}`) : undefined,
    swipe: kinds.swipe
      ? {
          start: ({ x, y }) => log.push(`swipe from ${x},${y}`),
          update: ({ x, y }) => log.push(`by ${x},${y}`),
          end: ({ x, y }) => log.push(`at ${x},${y}`),
          cancel: () => log.push('swipe cancelled'),
        }
      : undefined,
  }
  return { gestures: new BoardGestures(() => targets), log }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a finger that trembles taps where it leaves, one that rolls on where it pressed, one that scrolls not at all', () => {
  const { gestures, log } = gesturesWith()
  gestures.down(1, at(45, 40), 0)
  gestures.up(1, at(54, 40), 60)
  gestures.down(2, at(40, 40), 100)
  gestures.move(2, at(50, 48), 120)
  gestures.up(2, at(56, 48), 160)
  gestures.down(3, at(40, 40), 200)
  gestures.move(3, at(40, 80), 220)
  gestures.up(3, at(40, 80), 240)
  expect(log).toEqual(['tap 3,2', 'tap 2,2'])
})

test('where a finger may slide on, it chooses the point that it leaves', () => {
  const { gestures, log } = gesturesWith({ slide: true })
  gestures.down(1, at(40, 40), 0)
  gestures.up(1, at(48, 40), 60)
  expect(log.splice(0)).toEqual(['over 2,2', 'gone', 'tap 2,2'])
  gestures.down(2, at(40, 40), 100)
  gestures.move(2, at(61, 40), 120)
  gestures.up(2, at(61, 40), 160)
  expect(log.splice(0)).toEqual(['over 2,2', 'over 3,2', 'gone', 'slid to 3,2'])
  gestures.down(3, at(40, 40), 200)
  gestures.down(4, at(90, 90), 220)
  gestures.up(4, at(90, 90), 240)
  gestures.up(3, at(80, 40), 260)
  expect(log).toEqual(['over 2,2', 'gone'])
})

test('a swipe counts from the first contact and ends with its speed', () => {
  const { gestures, log } = gesturesWith({ swipe: true })
  gestures.down(1, at(40, 40), 0)
  gestures.move(1, at(40, 50), 10)
  gestures.move(1, at(40, 70), 20)
  gestures.move(1, at(40, 80), 30)
  gestures.up(1, at(40, 80), 40)
  expect(log).toEqual(['swipe from 40,40', 'by 0,30', 'by 0,10', `at 0,${40 / 0.03}`])
})

test('a long press shows where the finger is and plays nothing', () => {
  const { gestures, log } = gesturesWith({ preview: true })
  gestures.down(1, at(40, 40), 0)
  vi.advanceTimersByTime(500)
  expect(gestures.holdsFinger).toBe(true)
  gestures.move(1, at(100, 40), 600)
  gestures.up(1, at(100, 40), 700)
  expect(log).toEqual(['preview 2,2', 'preview 5,2', 'preview ends'])
})

test('a second finger or the browser ends a swipe', () => {
  const { gestures, log } = gesturesWith({ swipe: true })
  gestures.down(1, at(40, 40), 0)
  gestures.move(1, at(40, 80), 10)
  gestures.down(2, at(90, 90), 20)
  gestures.up(2, at(90, 90), 30)
  gestures.up(1, at(40, 90), 40)
  gestures.down(3, at(40, 40), 50)
  gestures.move(3, at(40, 80), 60)
  gestures.cancel(3)
  expect(log.filter((line) => !line.startsWith('by'))).toEqual([
    'swipe from 40,40',
    'swipe cancelled',
    'swipe from 40,40',
    'swipe cancelled',
  ])
})
