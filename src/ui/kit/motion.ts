import { useEffect, useRef, useSyncExternalStore } from 'react'

/** Its `matches` says that the person has asked for calm. */
export const reducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)')

function listenToPreference(changed: () => void) {
  const preference = reducedMotion()
  preference.addEventListener('change', changed)
  return () => preference.removeEventListener('change', changed)
}

/** Scrolls there; at once for who has asked for calm. */
export function comeIntoSight(element: Element | null, place: ScrollIntoViewOptions): void {
  element?.scrollIntoView({ ...place, behavior: reducedMotion().matches ? 'auto' : 'smooth' })
}

/** Whether views may move. Loops rest at their first picture while it says no; what plays once shows its end. */
export const useMotionAllowed = () => useSyncExternalStore(listenToPreference, () => !reducedMotion().matches)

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
