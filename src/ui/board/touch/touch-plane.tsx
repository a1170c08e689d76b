import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { useTexts } from '../../texts.ts'
import { pointAt } from '../shape/geometry.ts'
import type { BoardLayout } from '../shape/layout.ts'
import { BoardGestures, type Contact, type GestureTargets } from './gestures.ts'

interface TouchPlaneProps extends GestureTargets {
  readonly layout: BoardLayout
}

/** Lies over the board and takes the fingers. */
export function TouchPlane(props: TouchPlaneProps) {
  const { layout } = props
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
    const { geometry } = layout
    return {
      point: pointAt(geometry, place),
      position: layout.placeInView(place),
      place: { x: place.x / geometry.cell, y: place.y / geometry.cell },
    }
  }
  const hear = (phase: 'down' | 'move' | 'up' | 'cancel') => (event: PointerEvent<HTMLDivElement>) => {
    if (phase === 'down') {
      if (event.button !== 0) return
      event.currentTarget.setPointerCapture(event.pointerId)
    } else if (!gestures.follows(event.pointerId)) return
    gestures[phase](event.pointerId, contactOf(event), event.timeStamp)
  }

  return (
    <div
      ref={plane}
      role="application"
      aria-label={texts.board}
      className="absolute inset-0"
      style={{ touchAction: props.swipe || props.slide ? 'none' : 'manipulation' }}
      onPointerDown={hear('down')}
      onPointerMove={hear('move')}
      onPointerUp={hear('up')}
      onPointerCancel={hear('cancel')}
      onContextMenu={(event) => props.preview && event.preventDefault()}
    />
  )
}
