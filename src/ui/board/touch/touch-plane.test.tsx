// @vitest-environment happy-dom
import { act, type ComponentProps } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { LanguageScope } from '#ui/texts.ts'
import { placeOf } from '../shape/geometry.ts'
import { boardLayout } from '../shape/layout.ts'
import { TouchPlane } from './touch-plane.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function show(props: Omit<ComponentProps<typeof TouchPlane>, 'layout' | 'tell'>) {
  const flat = { region: null, cropMargin: 0, quarterTurns: 0, perspective: false, perspectiveCamera: false }
  const layout = boardLayout(
    { width: 360, height: 360, pixelRatio: 1 },
    { ...flat, boardSize: 9, paddingFraction: 0.065 },
  )
  document.body.innerHTML = '<main></main>'
  act(() =>
    createRoot(document.querySelector('main')!).render(
      <LanguageScope value={{ locale: 'en', texts: en }}>
        <TouchPlane layout={layout} tell={({ column, row }) => `${column} ${row}`} {...props} />
      </LanguageScope>,
    ),
  )
  return layout
}

test('a screen reader on a phone plays each point by its button', () => {
  const press = vi.fn()
  show({ tap: vi.fn(), press, hasPointButtons: true })
  expect(document.querySelectorAll('button')).toHaveLength(81)
  act(() => document.querySelector<HTMLElement>('[aria-label="2 6"]')!.click())
  expect(press.mock.calls).toMatchObject([[{ point: { column: 2, row: 6 } }]])
})

test('keys go on from the point that was clicked, wherever a swipe has ended since', () => {
  const [tap, press] = [vi.fn(), vi.fn()]
  const layout = show({ tap, press, swipe: {} })
  const plane = document.querySelector('[role=application]')!
  const touch = (type: string, row: number) => {
    const { x, y } = placeOf(layout.geometry, 2, row)
    const event = new PointerEvent(`pointer${type}`, { bubbles: true, pointerId: 1 })
    act(() => plane.dispatchEvent(Object.assign(event, { offsetX: x, offsetY: y })))
  }
  touch('down', 6)
  touch('up', 6)
  touch('down', 6)
  touch('move', 2)
  touch('up', 2)
  for (const key of ['Enter', 'ArrowUp', 'Enter']) {
    // Held down, Enter presses once.
    for (const repeat of key === 'Enter' ? [false, true] : [false]) {
      act(() => plane.dispatchEvent(new KeyboardEvent('keydown', { bubbles: true, key, repeat })))
    }
  }
  const points = [tap, press].map(({ mock }) => mock.calls.map(([{ point }]) => point))
  expect(points).toEqual([
    [{ column: 2, row: 6 }],
    [
      { column: 2, row: 6 },
      { column: 2, row: 5 },
    ],
  ])
})
