import { type PointerEvent, type ReactNode, useRef } from 'react'

export interface SwipeAwayProps {
  /** What the panel under the row says. */
  readonly label: string
  readonly disabled?: boolean
  readonly onSwipe: () => void
  readonly children: ReactNode
  readonly 'data-key'?: string
}

/** So far, as a share of its width, a row must be pulled. */
const enough = 0.4

/** A row that is swiped towards the start. It always springs back: what follows decides whether it stays. */
export function SwipeAway({ label, disabled, onSwipe, children, ...rest }: SwipeAwayProps) {
  const row = useRef<HTMLDivElement>(null)
  const from = useRef<number>(undefined)

  const distance = ({ clientX }: PointerEvent) => Math.min(clientX - (from.current ?? clientX), 0)
  const letGo = () => {
    from.current = undefined
    row.current?.style.removeProperty('translate')
    row.current?.style.removeProperty('transition')
  }
  const pull = {
    onPointerDown: (event: PointerEvent) => {
      if (event.isPrimary && event.button === 0) from.current = event.clientX
    },
    onPointerMove: (event: PointerEvent) => {
      const { current: element } = row
      if (!element || !event.buttons || distance(event) > -8) return
      element.setPointerCapture(event.pointerId)
      element.style.transition = 'none'
      element.style.translate = `${distance(event)}px`
    },
    onPointerUp: (event: PointerEvent) => {
      const isFar = -distance(event) > enough * (row.current?.offsetWidth ?? Number.POSITIVE_INFINITY)
      letGo()
      if (isFar) onSwipe()
    },
    onPointerCancel: letGo,
  }
  return (
    <div className="relative overflow-clip rounded-md" {...rest}>
      {!disabled && (
        <div
          aria-hidden
          className="absolute inset-x-px top-px bottom-1.5 flex items-center justify-end rounded-md bg-red px-5 font-semibold text-on-red"
        >
          {label}
        </div>
      )}
      <div
        ref={row}
        className="relative touch-pan-y select-none transition-[translate] duration-300"
        {...(!disabled && pull)}
      >
        {children}
      </div>
    </div>
  )
}
