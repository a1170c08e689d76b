import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../texts.ts'
import { pointAt } from './geometry.ts'
import { BoardGestures, type Contact, type GestureTargets } from './gestures.ts'
import type { BoardLayout } from './layout.ts'
import type { BoardTouch } from './props.ts'

interface TouchPlaneProps extends GestureTargets {
  readonly layout: BoardLayout
  readonly onTouch?: (touch: BoardTouch) => void
}

/** Lies over the board and takes the fingers. */
export function TouchPlane(props: TouchPlaneProps) {
  const { layout, onTouch } = props
  const texts = useTexts()
  const plane = useRef<HTMLDivElement>(null)
  const latest = useRef<GestureTargets>(props)
  useLayoutEffect(() => {
    latest.current = props
  })
  const [gestures] = useState(() => new BoardGestures(() => latest.current))

  useEffect(() => {
    const element = plane.current!
    // React listens passively and could not keep the page from scrolling under a held finger.
    const hold = (event: TouchEvent) => gestures.holdsFinger && event.cancelable && event.preventDefault()
    // Nor would the mouse events stay away that browsers make up after each touch.
    const finish = (event: TouchEvent) => event.cancelable && event.preventDefault()
    element.addEventListener('touchmove', hold, { passive: false })
    element.addEventListener('touchend', finish, { passive: false })
    return () => {
      element.removeEventListener('touchmove', hold)
      element.removeEventListener('touchend', finish)
      gestures.dispose()
    }
  }, [gestures])

  const contactOf = ({ nativeEvent }: PointerEvent): Contact => {
    // The browser has already mapped the offsets back from the tilted board to the flat one.
    const place = { x: nativeEvent.offsetX / layout.enlarged, y: nativeEvent.offsetY / layout.enlarged }
    return { point: pointAt(layout.geometry, place), position: layout.placeInView(place) }
  }
  const hear = (phase: BoardTouch['phase']) => (event: PointerEvent<HTMLDivElement>) => {
    if (phase === 'down') {
      if (event.button !== 0) return
      event.currentTarget.setPointerCapture(event.pointerId)
    } else if (!gestures.follows(event.pointerId)) return
    const contact = contactOf(event)
    onTouch?.({ phase, ...contact })
    gestures[phase](event.pointerId, contact, event.timeStamp)
  }

  return (
    <div
      ref={plane}
      role="application"
      aria-label={texts.board}
      className="absolute inset-0"
      style={{ touchAction: props.swipe ? 'none' : 'manipulation' }}
      onPointerDown={hear('down')}
      onPointerMove={hear('move')}
      onPointerUp={hear('up')}
      onPointerCancel={hear('cancel')}
      onContextMenu={(event) => props.preview && event.preventDefault()}
    />
  )
}
