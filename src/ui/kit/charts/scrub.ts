import { type KeyboardEvent, type PointerEvent, useRef } from 'react'
import { clamp } from '#core/clamp.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { useService } from '#ui/services.ts'

interface Scrub {
  readonly label: string
  /** The position after the last move. */
  readonly last: number
  readonly current?: number | undefined
  /** Follows the finger. */
  readonly onMove?: ((move: number) => void) | undefined
  /** Hears once, where the finger has left; not of one that scrolled. */
  readonly onSeek?: ((move: number) => void) | undefined
  /** Where the finger is that may still leave somewhere else. */
  readonly onHold?: (move: number | undefined) => void
}

/** Props for a strip as wide as a game, to move through it by finger or by arrow keys. */
export function useScrub({ label, last, current, onMove, onSeek, onHold }: Scrub) {
  const haptics = useService(hapticsProvider)
  const touched = useRef<number>(undefined)
  if (!onMove && !onSeek) return { role: 'img', 'aria-label': label }

  const go = (move: number) => {
    if (move === touched.current) return
    touched.current = move
    onHold?.(move)
    if (move === current || !onMove) return
    haptics.play('selection')
    onMove(move)
  }
  const letGo = () => {
    touched.current = undefined
    onHold?.(undefined)
  }
  const follow = (event: PointerEvent<Element>) => {
    const { left, width } = event.currentTarget.getBoundingClientRect()
    if (width > 0) go(Math.round(clamp((event.clientX - left) / width) * last))
  }
  return {
    role: 'slider',
    tabIndex: 0,
    'aria-label': label,
    'aria-valuemin': 0,
    'aria-valuemax': last,
    'aria-valuenow': current ?? 0,
    // Up and down still scroll the page.
    style: { touchAction: 'pan-y' },
    onPointerDown(event: PointerEvent<Element>) {
      event.currentTarget.setPointerCapture(event.pointerId)
      touched.current = undefined
      follow(event)
    },
    onPointerMove(event: PointerEvent<Element>) {
      if (touched.current !== undefined) follow(event)
    },
    onPointerUp() {
      if (touched.current !== undefined) onSeek?.(touched.current)
      letGo()
    },
    onPointerCancel: letGo,
    onKeyDown(event: KeyboardEvent) {
      const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
      if (!step) return
      event.preventDefault()
      const move = clamp((current ?? 0) + step, 0, last)
      onMove?.(move)
      onSeek?.(move)
    },
  }
}
