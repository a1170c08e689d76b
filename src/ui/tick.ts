import { useEffect, useReducer } from 'react'

/** Draws a view anew every so many milliseconds, for what changes with the time; not at all without a number. */
export function useTick(every: number | undefined): void {
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0)
  useEffect(() => {
    if (every === undefined) return
    const timer = setInterval(redraw, every)
    return () => clearInterval(timer)
  }, [every])
}
