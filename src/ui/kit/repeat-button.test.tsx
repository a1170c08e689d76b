// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { Services } from '#ui/services.ts'
import { RepeatButton } from './repeat-button.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a tap steps once; a held button steps on until it is let go or has reached the end', () => {
  let steps = 0
  const place = document.createElement('div')
  const root = createRoot(place)
  const show = () =>
    act(() =>
      root.render(
        <Services value={new Container()}>
          <RepeatButton label="On" disabled={steps >= 5} onStep={() => steps++} />
        </Services>,
      ),
    )
  show()
  const button = place.querySelector('button')!
  const tell = (type: string) => act(() => button.dispatchEvent(new Event(type, { bubbles: true })))
  const hold = (ms: number) => {
    tell('pointerdown')
    act(() => vi.advanceTimersByTime(ms))
    tell('pointerup')
    tell('click')
  }
  hold(200)
  expect(steps).toBe(1)
  hold(600)
  expect(steps).toBe(4)
  tell('pointerdown')
  act(() => vi.advanceTimersByTime(300))
  show()
  act(() => vi.advanceTimersByTime(1000))
  expect(steps).toBe(5)
})
