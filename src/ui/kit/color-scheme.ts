import { useLayoutEffect } from 'react'

export type ColorScheme = 'blue' | 'white' | 'warm' | 'dark'

/** Gives the whole document its look; called once, at the root. Tactile surfaces stand on ledges. */
export function useColorScheme(scheme: ColorScheme, isTactile: boolean) {
  useLayoutEffect(() => {
    const root = document.documentElement
    root.dataset.scheme = scheme
    root.dataset.tactile = isTactile ? 'on' : 'off'
    const bar = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
    if (bar) bar.content = getComputedStyle(root).getPropertyValue('--page')
  }, [scheme, isTactile])
}
