import { type KeyboardEvent, type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { BoardPoint } from '#core/go/stone.ts'
import { useTexts } from '../../texts.ts'
import { type Offset, placeOf, pointAt } from '../shape/geometry.ts'
import type { BoardLayout } from '../shape/layout.ts'
import { BoardGestures, type Contact, type GestureTargets } from './gestures.ts'
import { KeyCursor, keyPoint, pointBeside } from './key-cursor.tsx'
import { PointButtons } from './point-buttons.tsx'

interface TouchPlaneProps extends GestureTargets {
  readonly layout: BoardLayout
  /** Enter on a point. */
  readonly press: (contact: Contact) => void
  /** What is on a point, for those who can't see it. */
  readonly tell: (point: BoardPoint) => string
  /** Each point is a button of its own. */
  readonly hasPointButtons?: boolean
}

/** Lies over the board and takes the fingers, or the keys of those who play without. */
export function TouchPlane(props: TouchPlaneProps) {
  const { layout, tell } = props
  const texts = useTexts()
  const plane = useRef<HTMLDivElement>(null)
  const [moved, setMoved] = useState<BoardPoint | null>(null)
  const latest = useRef<GestureTargets>(props)
  useLayoutEffect(() => {
    // Whoever goes on with the keys goes on from the point that a finger has chosen.
    const follow = (choose: GestureTargets['tap']) => (contact: Contact) => {
      if (contact.point) setMoved(contact.point)
      choose(contact)
    }
    const { tap, slide } = props
    latest.current = { ...props, tap: follow(tap), ...(slide && { slide: follow(slide) }) }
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

  const { geometry } = layout
  const contactAt = (place: Offset): Contact => {
    return {
      point: pointAt(geometry, place),
      position: layout.placeInView(place),
      place: { x: place.x / geometry.cell, y: place.y / geometry.cell },
    }
  }
  // The browser has already mapped the offsets back from the tilted board to the flat one.
  const contactOf = ({ nativeEvent: { offsetX, offsetY } }: PointerEvent) =>
    contactAt({ x: offsetX / layout.enlarged, y: offsetY / layout.enlarged })

  const pressPoint = ({ column, row }: BoardPoint) => props.press(contactAt(placeOf(geometry, column, row)))

  const [hasKeys, setHasKeys] = useState(false)
  const point = keyPoint(layout, moved)
  const hearKey = (event: KeyboardEvent) => {
    const next = pointBeside(geometry, point, event.key)
    if (next) setMoved(layout.shows(next) ? next : point)
    else if (event.key !== 'Enter' && event.key !== ' ') return
    // A key that is held down presses once: a second time would play the stone, or undo what the first has done.
    else if (!event.repeat) pressPoint(point)
    setHasKeys(true)
    event.preventDefault()
  }

  const hear = (phase: 'down' | 'move' | 'up' | 'cancel') => (event: PointerEvent<HTMLDivElement>) => {
    if (phase === 'down') {
      if (event.button !== 0) return
      setHasKeys(false)
      event.currentTarget.setPointerCapture(event.pointerId)
    } else if (!gestures.follows(event.pointerId)) return
    gestures[phase](event.pointerId, contactOf(event), event.timeStamp)
  }

  return (
    <>
      {props.hasPointButtons && <PointButtons layout={layout} tell={tell} press={pressPoint} />}
      <div
        ref={plane}
        role="application"
        aria-label={texts.board}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: an application is what it says it is.
        tabIndex={0}
        className="group absolute inset-0 outline-none"
        style={{ touchAction: props.swipe || props.slide ? 'none' : 'manipulation' }}
        onPointerDown={hear('down')}
        onPointerMove={hear('move')}
        onPointerUp={hear('up')}
        onPointerCancel={hear('cancel')}
        onContextMenu={(event) => props.preview && event.preventDefault()}
        onFocus={(event) => setHasKeys(event.currentTarget.matches(':focus-visible'))}
        onKeyDown={hearKey}
      >
        {hasKeys && <KeyCursor geometry={geometry} point={point} enlarged={layout.enlarged} told={tell(point)} />}
      </div>
    </>
  )
}
