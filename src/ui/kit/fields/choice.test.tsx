// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { RadioRows } from './choice.tsx'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

test('arrow keys look around, past what can not be chosen, where a choice does more than choose', () => {
  const choose = vi.fn()
  act(() =>
    createRoot(document.body).render(
      <RadioRows
        label="Board"
        value={9}
        onValueChange={choose}
        onKeep={choose}
        choices={[9, 13, 19].map((value) => ({ value, label: value, disabled: value === 13 }))}
      />,
    ),
  )
  const [first, , last] = document.querySelectorAll('input')
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  first!.focus()
  expect(press('ArrowDown')).toBe(false)
  expect(document.activeElement).toBe(last)
  press('ArrowDown')
  expect(document.activeElement).toBe(first)
  press('ArrowUp')
  expect(document.activeElement).toBe(last)
  expect(choose).not.toHaveBeenCalled()
})
