import { type RefObject, useLayoutEffect, useRef } from 'react'
import { useScreenSize } from '#ui/layout.ts'

/**
 * Room that something needed once, as long words do in large text, stays taken whatever comes there next: else the board
 * would jump back and forth. A window of another size shares its room anew.
 */
export function useLastingRoom(content: unknown): RefObject<HTMLDivElement | null> {
  const place = useRef<HTMLDivElement>(null)
  const screen = useScreenSize()
  const known = useRef(screen)
  // biome-ignore lint/correctness/useExhaustiveDependencies: whatever comes there is measured.
  useLayoutEffect(() => {
    if (!place.current) return
    const { style } = place.current
    if (screen !== known.current) style.minHeight = ''
    known.current = screen
    style.minHeight = `${place.current.offsetHeight}px`
  }, [content, screen])
  return place
}
