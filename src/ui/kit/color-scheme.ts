import { useLayoutEffect, useRef } from 'react'
import { reducedMotion } from './motion.ts'

export type ColorScheme = 'blue' | 'white' | 'warm' | 'dark'

/** Gives the whole document its look; called once, at the root. Tactile surfaces stand on ledges. */
export function useColorScheme(scheme: ColorScheme, isTactile: boolean) {
  const latest = useRef(scheme)
  useLayoutEffect(() => {
    latest.current = scheme
    const root = document.documentElement
    const dress = () => {
      root.dataset.scheme = latest.current
      const bar = document.querySelector<HTMLMetaElement>('meta[name="theme-color"]')
      if (bar) bar.content = getComputedStyle(root).getPropertyValue('--page')
    }
    const isChange = (root.dataset.scheme ?? scheme) !== scheme
    // The browser skips what nobody sees.
    if (isChange && document.startViewTransition && !reducedMotion().matches) {
      document.startViewTransition(dress).ready.catch(() => {})
    } else dress()
    remember(scheme)
  }, [scheme])
  useLayoutEffect(() => {
    document.documentElement.dataset.tactile = isTactile ? 'on' : 'off'
  }, [isTactile])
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
