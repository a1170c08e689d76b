// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { LanguageScope } from '#ui/texts.ts'
import { wholeBoard } from '../shape/extent.ts'
import { boardGeometry, placeOf } from '../shape/geometry.ts'
import type { BoardLayout } from '../shape/layout.ts'
import { TouchPlane } from './touch-plane.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('keys go on from the point that was clicked', () => {
  const geometry = boardGeometry(360, 9, wholeBoard(9))
  const layout = { geometry, enlarged: 1, placeInView: (place) => place } as BoardLayout
  const [tap, press] = [vi.fn(), vi.fn()]
  act(() =>
    createRoot(document.body).render(
      <LanguageScope value={{ locale: 'en', texts: en }}>
        <TouchPlane layout={layout} tap={tap} press={press} />
      </LanguageScope>,
    ),
  )
  const plane = document.querySelector('[role=application]')!
  const { x, y } = placeOf(geometry, 2, 6)
  const hear = (event: Event) => act(() => plane.dispatchEvent(Object.assign(event, { offsetX: x, offsetY: y })))
  for (const type of ['pointerdown', 'pointerup']) hear(new PointerEvent(type, { bubbles: true, pointerId: 1 }))
  for (const key of ['Enter', 'ArrowUp', 'Enter']) hear(new KeyboardEvent('keydown', { bubbles: true, key }))
  const points = [tap, press].map(({ mock }) => mock.calls.map(([{ point }]) => point))
  expect(points).toEqual([
    [{ column: 2, row: 6 }],
    [
      { column: 2, row: 6 },
      { column: 2, row: 5 },
    ],
  ])
})
