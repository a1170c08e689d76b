import { type RefObject, useLayoutEffect } from 'react'

/** For an element with the class `settling` in which a button may say something else, or move: with each change it settles anew. */
export function useSettling(place: RefObject<HTMLElement | null>, what: unknown): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about the change alone.
  useLayoutEffect(() => {
    const { style } = place.current!
    style.animation = 'none'
    // Else no browser sees that it was gone.
    void place.current!.offsetWidth
    style.animation = ''
  }, [what])
}
