// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { Services } from '#ui/services.ts'
import { PressableSurface } from './pressable.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('a finger that strays more than 12 pixels stops pressing until it goes down again', () => {
  const place = document.body.appendChild(document.createElement('div'))
  const container = new Container().set(hapticsProvider, { play() {} })
  act(() =>
    createRoot(place).render(
      <Services value={container}>
        <PressableSurface onTap={() => {}} />
      </Services>,
    ),
  )
  const surface = place.querySelector('button')!
  const point = (type: string, clientX: number) =>
    act(() => surface.dispatchEvent(new PointerEvent(type, { bubbles: true, clientX, clientY: 50 })))
  const strays = () => 'stray' in surface.dataset

  point('pointerdown', 100)
  point('pointermove', 112)
  expect(strays()).toBe(false)
  point('pointermove', 112.5)
  expect(strays()).toBe(true)
  point('pointermove', 100)
  expect(strays()).toBe(true)
  point('pointerdown', 100)
  expect(strays()).toBe(false)
})
