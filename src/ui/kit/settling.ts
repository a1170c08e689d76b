import { useLayoutEffect, useRef } from 'react'

/** For an element with the class `settling` in which a button may say something else by now: it settles anew with each change. */
export function useSettling(what: string) {
  const place = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about the change alone.
  useLayoutEffect(() => {
    const { style } = place.current!
    style.animation = 'none'
    // Else no browser sees that it was gone.
    void place.current!.offsetWidth
    style.animation = ''
  }, [what])
  return place
}
