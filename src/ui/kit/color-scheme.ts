import { useLayoutEffect } from 'react'

export type ColorScheme = 'blue' | 'white' | 'warm' | 'dark'

/** Gives the whole document its look; called once, at the root. Tactile surfaces stand on ledges. */
export function useColorScheme(scheme: ColorScheme, isTactile: boolean) {
  useLayoutEffect(() => {
    const root = document.documentElement
    root.dataset.scheme = scheme
    root.dataset.tactile = isTactile ? 'on' : 'off'
    remember(scheme)
    const bar = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
    if (bar) bar.content = getComputedStyle(root).getPropertyValue('--page')
  }, [scheme, isTactile])
}

/** The next start begins with it: "look.js" reads this before anything is painted. */
function remember(scheme: ColorScheme) {
  const device = matchMedia('(prefers-color-scheme: dark)').matches ? 'dark' : 'blue'
  try {
    if (scheme === device) localStorage.removeItem('look')
    else localStorage.setItem('look', scheme)
  } catch {
    // Where nothing may be stored the next start follows the device.
  }
}
