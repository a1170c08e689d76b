// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { en } from '#core/l10n/messages/en.ts'
import { LanguageScope } from '#ui/texts.ts'
import { MovePlacement } from './move-placement.ts'
import { PlacementConfirmationBar } from './placement-confirmation-bar.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('the point that was played last fades also when a smaller board comes', () => {
  const placement = new MovePlacement(() => {}, { play() {} }, 'confirm')
  const root = createRoot(document.body)
  const show = (boardSize: number) =>
    act(() =>
      root.render(
        <LanguageScope value={{ locale: 'en', texts: en }}>
          <PlacementConfirmationBar placement={placement} boardSize={boardSize} />
        </LanguageScope>,
      ),
    )
  show(13)
  act(() => placement.tap(11, 2))
  expect(document.querySelector('strong')?.textContent).toBe('M11')
  act(placement.confirmPending)
  show(9)
  expect(document.querySelector('strong')?.textContent).toBe('M11')
})
