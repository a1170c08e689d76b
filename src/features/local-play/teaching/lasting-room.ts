import { type RefObject, useLayoutEffect, useRef } from 'react'

/**
 * Room that something needed once, as long words do in large text, stays taken whatever comes there next: else the board
 * would jump back and forth.
 */
export function useLastingRoom(content: unknown): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever comes there is measured.
  useLayoutEffect(() => {
    if (place.current) place.current.style.minHeight = `${place.current.offsetHeight}px`
  }, [content])
  return place
}
