// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { expect, test, vi } from 'vitest'
import { NavigationScope } from '#ui/navigation.ts'
import { type Closing, usePageOverlay } from './overlay.ts'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

function Overlay(props: Closing) {
  usePageOverlay(props)
  return null
}

test.each<[string, Partial<Closing>, number]>([
  ['an overlay', {}, 1],
  ['one that a tap beside it leaves open', { dismissible: false }, 1],
  ['none while what was asked for is being sent', { busy: true }, 0],
])('going back closes %s', (_, props, times) => {
  const onClose = vi.fn()
  let goBack = () => {}
  const holdBack = (_: unknown, asked: () => void) => {
    goBack = asked
    return () => {}
  }
  act(() =>
    createRoot(document.createElement('div')).render(
      <NavigationScope value={{ push() {}, go() {}, back() {}, holdBack }}>
        <Overlay open onClose={onClose} {...props} />
      </NavigationScope>,
    ),
  )
  goBack()
  expect(onClose).toHaveBeenCalledTimes(times)
})
