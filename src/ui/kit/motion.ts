import { useCallback, useEffect, useRef, useSyncExternalStore } from 'react'
import { usePageElement } from '#ui/page-element.ts'

/** Its `matches` says that the person has asked for calm. */
export const reducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)')

/**
 * Whether a view may move: the person has not asked for calm, and no other page covers this one.
 * Loops rest at their first picture while it says no; what plays once shows its end.
 */
export function useMotionAllowed(): boolean {
  const page = usePageElement()
  const listen = useCallback(
    (changed: () => void) => {
      const preference = reducedMotion()
      preference.addEventListener('change', changed)
      const covering = new MutationObserver(changed)
      if (page) covering.observe(page, { attributeFilter: ['inert'] })
      return () => {
        preference.removeEventListener('change', changed)
        covering.disconnect()
      }
    },
    [page],
  )
  return useSyncExternalStore(listen, () => !reducedMotion().matches && !page?.inert)
}

/** Calls `draw` before every frame with the seconds since it began, as long as `running`. */
export function useFrames(running: boolean, draw: (seconds: number) => void): void {
  const latest = useRef(draw)
  useEffect(() => {
    latest.current = draw
  })
  useEffect(() => {
    if (!running) return
    let frame = requestAnimationFrame(function next(now) {
      start ??= now
      latest.current((now - start) / 1000)
      frame = requestAnimationFrame(next)
    })
    let start: number | undefined
    return () => cancelAnimationFrame(frame)
  }, [running])
}
