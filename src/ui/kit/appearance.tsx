import { createContext, type ReactNode, use, useLayoutEffect } from 'react'

export type ColorScheme = 'blue' | 'white' | 'warm' | 'dark'

/** Whether surfaces stand on ledges and boards show depth. Style sheets read the same from the root's `data-tactile`. */
export const TactileContext = createContext(true)

export function useTactile(): boolean {
  return use(TactileContext)
}

/** Gives the whole app its look; stands once, at the root. */
export function Appearance({
  scheme,
  tactile,
  children,
}: {
  scheme: ColorScheme
  tactile: boolean
  children: ReactNode
}) {
  useLayoutEffect(() => {
    const root = document.documentElement
    root.dataset.scheme = scheme
    root.dataset.tactile = tactile ? 'on' : 'off'
    const bar = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
    if (bar) bar.content = getComputedStyle(root).getPropertyValue('--page')
  }, [scheme, tactile])
  return <TactileContext value={tactile}>{children}</TactileContext>
}
