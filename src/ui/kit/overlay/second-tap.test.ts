// @vitest-environment happy-dom
import { expect, onTestFinished, test, vi } from 'vitest'
import { followTaps } from './second-tap.ts'

test('the second of two quick taps on a closing dialog is none on the page, but every other tap is', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const page = document.body.appendChild(document.createElement('button'))
  const heard = vi.fn()
  page.addEventListener('click', heard)
  const press = (type: string, clientX: number) =>
    page.dispatchEvent(new MouseEvent(type, { bubbles: true, clientX, clientY: 50 }))

  const closed = followTaps()
  press('pointerdown', 100)
  closed()
  press('click', 108)
  expect(heard).not.toHaveBeenCalled()
  press('click', 160)
  expect(heard).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(400)
  press('click', 100)
  expect(heard).toHaveBeenCalledTimes(2)

  // Closed by a key, or by itself.
  const closedLater = followTaps()
  press('pointerdown', 100)
  vi.advanceTimersByTime(500)
  closedLater()
  press('click', 100)
  expect(heard).toHaveBeenCalledTimes(3)
})
