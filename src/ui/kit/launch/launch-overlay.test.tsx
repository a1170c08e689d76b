// @vitest-environment happy-dom
import { act, type ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { type Lifecycle, type LifecycleState, lifecycleProvider } from '#core/platform/lifecycle.ts'
import { Services } from '#ui/services.ts'
import { LaunchOverlay, useHoldLaunch } from './launch-overlay.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('./stone-duel-view.tsx', () => ({ StoneDuel: () => null }))

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => vi.useRealTimers())

function launch(container = new Container()) {
  let become: (state: LifecycleState) => void = () => {}
  const lifecycle: Lifecycle = {
    state: 'resumed',
    listen(listener) {
      become = listener
      return () => {}
    },
  }
  container.set(lifecycleProvider, lifecycle)
  const place = document.createElement('div')
  const root = createRoot(place)
  return {
    container,
    show: (ready: boolean, page: ReactNode = 'app') =>
      act(() =>
        root.render(
          <Services value={container}>
            <LaunchOverlay ready={ready}>{page}</LaunchOverlay>
          </Services>,
        ),
      ),
    pass: (ms: number) => act(() => vi.advanceTimersByTime(ms)),
    leave: () => act(() => become('paused')),
    get phase() {
      const layer = place.querySelector<HTMLElement>('[data-key=launch]')
      return !layer ? 'gone' : layer.dataset.fading ? 'fading' : 'shown'
    },
  }
}

test('an app that is soon ready is covered for 2.15 seconds and fades in for 0.28', () => {
  const app = launch()
  app.show(false)
  app.pass(500)
  app.show(true)
  app.pass(1649)
  expect(app.phase).toBe('shown')
  app.pass(1)
  expect(app.phase).toBe('fading')
  app.pass(280)
  expect(app.phase).toBe('gone')
})

test('an app that takes longer is uncovered as soon as it is ready', () => {
  const app = launch()
  app.show(false)
  app.pass(5000)
  expect(app.phase).toBe('shown')
  app.show(true)
  app.pass(0)
  expect(app.phase).toBe('fading')
})

test('whoever left the app finds it uncovered without a fade, once it is ready', () => {
  const app = launch()
  app.show(false)
  app.leave()
  expect(app.phase).toBe('shown')
  app.show(true)
  expect(app.phase).toBe('gone')
})

test('it shows once a run', () => {
  const app = launch()
  app.show(true)
  app.pass(2150)
  app.pass(280)
  const again = launch(app.container)
  again.show(false)
  expect(again.phase).toBe('gone')
})

function Loading() {
  useHoldLaunch()
  return null
}

test('the picture waits for a first page whose code is still on its way, but not for ever', () => {
  const app = launch()
  app.show(true, <Loading />)
  app.pass(3000)
  expect(app.phase).toBe('shown')
  app.show(true)
  app.pass(0)
  expect(app.phase).toBe('fading')

  const slow = launch()
  slow.show(true, <Loading />)
  slow.pass(4000)
  slow.pass(0)
  expect(slow.phase).toBe('fading')
})
