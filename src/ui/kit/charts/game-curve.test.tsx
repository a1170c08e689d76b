// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { Container } from '#core/container.ts'
import { en } from '#core/l10n/messages/en.ts'
import { Services } from '#ui/services.ts'
import { LanguageScope } from '#ui/texts.ts'
import { GameCurve, type WinRatePoint } from './game-curve.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const lineOf = (points: readonly WinRatePoint[]) =>
  renderToStaticMarkup(
    <Services value={new Container()}>
      <LanguageScope value={{ locale: 'en', texts: en }}>
        <GameCurve label="Win rate" names={{ black: 'Anna', white: 'Bo' }} points={points} last={4} />
      </LanguageScope>
    </Services>,
  ).match(/d="([^"]*)" class="line"/)?.[1]

test('the curve runs on over moves that were left out, and has a gap where the chances are unknown', () => {
  const [start, second, end] = [0, 2, 4].map((move) => ({ move, winRate: 0.5 }))
  expect(lineOf([start!, second!, end!])).toBe('M0 50L50 50L100 50')
  const [first, third] = [1, 3].map((move) => ({ move, winRate: 0.25 }))
  expect(lineOf([start!, first!, { move: 2 }, third!, end!])).toBe('M0 50L25 75M75 75L100 50')
  expect(lineOf([start!, { move: 2 }, end!])).toBeUndefined()
})

test('a curve among what scrolls chooses a move where the finger leaves, and none for a finger that scrolled', () => {
  const chosen: number[] = []
  const place = document.createElement('div')
  act(() =>
    createRoot(place).render(
      <Services value={new Container()}>
        <LanguageScope value={{ locale: 'en', texts: en }}>
          <GameCurve
            label="Win rate"
            names={{ black: 'Anna', white: 'Bo' }}
            points={[]}
            last={4}
            onSeek={(move) => chosen.push(move)}
          />
        </LanguageScope>
      </Services>,
    ),
  )
  const strip = place.querySelector('[role="slider"]')!
  Object.assign(strip, { setPointerCapture() {}, getBoundingClientRect: () => ({ left: 0, width: 100 }) })
  const touch = (type: string, clientX: number) =>
    act(() => strip.dispatchEvent(new PointerEvent(type, { clientX, bubbles: true })))
  touch('pointerdown', 25)
  touch('pointercancel', 25)
  expect(chosen).toEqual([])
  touch('pointerdown', 25)
  touch('pointermove', 75)
  expect([chosen, place.querySelector('.here')?.getAttribute('x1')]).toEqual([[], '75%'])
  touch('pointerup', 75)
  expect(chosen).toEqual([3])
})
