import { ZoomOut } from 'lucide-react'
import { type PointerEvent, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { useService } from '../services.ts'
import { useBoardAppearance } from './appearance.ts'
import { BoardBase } from './board-base.tsx'
import { boardPerspectiveMatrix, cameraShot, type Fades } from './camera.ts'
import { boardGeometry, type Offset, pointAt } from './geometry.ts'
import { BoardGestures, type Contact, type GestureTargets } from './gestures.ts'
import { BoardPicture } from './picture.ts'
import type { BoardTouch, BoardViewProps } from './props.ts'
import { boardStyleForTheme, woodColor, woodSurface } from './style.ts'
import { TapPulse } from './tap-pulse.tsx'
import { useBox } from './use-box.ts'
import { cropWindow, isWholeBoard, regionAround, wholeBoard } from './window.ts'

export type { BoardTouch, BoardViewProps } from './props.ts'

const nothing: readonly never[] = []
const doubleTapMs = 320

/** A camera close to the board would ask for canvases that phones refuse. */
const mostPixels = 2400

/** The Go board of every screen. It fills the width it is given and tells which points are tapped. */
export function BoardView(props: BoardViewProps) {
  const { boardSize, cropRegion = null, cropMargin = 1, quarterTurns = 0, paddingFraction = 0.065 } = props
  const appearance = useBoardAppearance()
  const haptics = useService(hapticsProvider)
  const perspective = props.perspective ?? appearance.board3d
  const style = props.style ?? boardStyleForTheme(appearance.boardTexture, appearance.stoneStyle)

  const root = useRef<HTMLDivElement>(null)
  const canvases = useRef<(HTMLCanvasElement | null)[]>([])
  const picture = useRef<BoardPicture>(null)
  const box = useBox(root)

  const [focus, setFocus] = useState<BoardPoint | null>(null)
  const [pressed, setPressed] = useState<BoardPoint | null>(null)
  const [pulse, setPulse] = useState<{ readonly point: BoardPoint; readonly id: number } | null>(null)
  const lastTap = useRef<{ readonly point: BoardPoint; readonly at: number }>(null)

  const region = cropRegion ?? (focus && regionAround(focus, boardSize))
  const wanted = cropWindow(boardSize, region, cropMargin)
  const cropped = !isWholeBoard(wanted, boardSize)
  const shot =
    perspective && props.perspectiveCamera && cropped && box.width > 0
      ? cameraShot(box, boardSize, wanted, quarterTurns, paddingFraction)
      : null
  const window = shot ? wholeBoard(boardSize) : wanted

  const room = Math.min(box.width, box.height)
  const side = shot?.projection.side ?? Math.floor(room * box.pixelRatio) / box.pixelRatio
  const projection = shot?.projection ?? { side, vanishing: 0.5, x: (box.width - side) / 2, y: (box.height - side) / 2 }
  const pixelRatio = Math.min(box.pixelRatio, mostPixels / Math.max(1, side))
  const enlarged = perspective ? pixelRatio : 1
  const geometry = boardGeometry(side, boardSize, window, quarterTurns, paddingFraction, pixelRatio)

  useLayoutEffect(() => {
    const [surface, stones, overlay] = canvases.current
    const created = new BoardPicture(surface!, stones!, overlay!)
    picture.current = created
    return () => created.dispose()
  }, [])

  useLayoutEffect(() => {
    if (side === 0) return
    const { stones, marks = nothing, lastMove = null, layers = nothing } = props
    picture.current!.show(
      {
        geometry,
        style,
        perspective,
        showCoordinates: props.showCoordinates ?? appearance.showCoordinates,
        showCropEdges: props.showCropEdges ?? false,
        coordinatesWhenCropped: props.coordinatesWhenCropped ?? false,
        starPointsWhenCropped: props.starPointsWhenCropped ?? false,
        extendGridToEdges: props.extendGridToEdges ?? false,
        stones,
        dimmedPoints: props.dimmedPoints ?? nothing,
        territory: props.territory ?? nothing,
        moveNumbers: props.moveNumbers,
        lastMove,
        marks,
        ghostStone: props.ghostStone ?? null,
        preview: props.preview ?? pressed,
        previewColor: props.previewColor ?? null,
        confirmMode: Boolean(props.confirmMode && props.preview),
      },
      {
        stones,
        marks,
        lastMove,
        layers,
        layersKey: props.layersKey,
        placementAnimation: props.placementAnimation ?? 'current',
        removalAnimation: props.removalAnimation ?? 'current',
      },
    )
  })

  const allowed = (point: BoardPoint | null): point is BoardPoint =>
    point !== null && props.canTapPoint?.(point.column, point.row) !== false

  const tap = ({ point, position }: Contact) => {
    if (!allowed(point)) return
    const now = performance.now()
    if (props.focusZoom && !cropRegion && boardSize >= 10) {
      const before = lastTap.current
      if (before && samePoint(before.point, point) && now - before.at < doubleTapMs) {
        haptics.play('light')
        setFocus(focus && samePoint(focus, point) ? null : point)
        lastTap.current = null
        return
      }
      lastTap.current = { point, at: now }
    }
    if (!props.onPointTap && !props.onPointTapAt) return
    haptics.play('selection')
    if (props.tapPulse) setPulse({ point, id: now })
    props.onPointTapAt?.(point.column, point.row, position, geometry.cell)
    props.onPointTap?.(point.column, point.row)
  }

  const preview = (point: BoardPoint | null) => {
    if (point && !allowed(point)) return
    if (point && !pressed) haptics.play('medium')
    if (point !== pressed && !(point && pressed && samePoint(point, pressed))) setPressed(point)
  }

  const swipes = props.onSwipeStart ?? props.onSwipeUpdate ?? props.onSwipeEnd
  const targets: GestureTargets = {
    tap,
    preview: props.longPressPreview && props.onPointTap ? preview : undefined,
    swipe: swipes && {
      start: (position) => props.onSwipeStart?.(position),
      update: (delta) => props.onSwipeUpdate?.(delta),
      end: (velocity) => props.onSwipeEnd?.(velocity),
      cancel: () => props.onSwipeCancel?.(),
    },
  }
  const latest = useRef(targets)
  useLayoutEffect(() => {
    latest.current = targets
  })
  const [gestures] = useState(() => new BoardGestures(() => latest.current))

  useEffect(() => {
    const view = root.current!
    const hold = (event: TouchEvent) => gestures.holdsFinger && event.cancelable && event.preventDefault()
    // React listens passively, which cannot keep the page from scrolling.
    view.addEventListener('touchmove', hold, { passive: false })
    return () => {
      view.removeEventListener('touchmove', hold)
      gestures.dispose()
    }
  }, [gestures])

  const contactOf = ({ nativeEvent, clientX, clientY }: PointerEvent): Contact => {
    const view = root.current!.getBoundingClientRect()
    // The browser has already mapped the offsets back onto the flat board.
    const place: Offset = { x: nativeEvent.offsetX / enlarged, y: nativeEvent.offsetY / enlarged }
    return { point: pointAt(geometry, place), position: { x: clientX - view.left, y: clientY - view.top } }
  }
  const tell = (phase: BoardTouch['phase'], contact: Contact) => props.onTouch?.({ phase, ...contact })

  return (
    <div
      ref={root}
      data-key={props.dataKey}
      className={`relative overflow-hidden ${props.fill ? 'h-full w-full' : 'aspect-square w-full'}`}
      style={shot ? { maskImage: fadingEdges(shot.fades), maskComposite: 'intersect' } : undefined}
    >
      {perspective && side > 0 && (shot || !cropped) && (
        <BoardBase projection={projection} color={style.woodTexture ? undefined : style.surfaceEnd} />
      )}
      <div
        className={`absolute top-0 left-0 ${perspective ? '' : 'overflow-hidden'}`}
        style={{
          width: side * enlarged,
          height: side * enlarged,
          transformOrigin: '0 0',
          transform: perspective
            ? side > 0
              ? boardPerspectiveMatrix(projection, enlarged)
              : undefined
            : `translate(${projection.x}px, ${projection.y}px)`,
          borderRadius: shot ? 0 : props.cornerRadius,
          background: style.woodTexture ? `${woodColor} ${woodSurface} center / cover` : undefined,
        }}
      >
        {['surface', 'stones', 'overlay'].map((layer, index) => (
          <canvas
            key={layer}
            ref={(canvas) => {
              canvases.current[index] = canvas
            }}
            className="absolute inset-0 h-full w-full"
          />
        ))}
        {pulse && <TapPulse key={pulse.id} geometry={geometry} point={pulse.point} />}
        <div
          role="application"
          className="absolute inset-0 select-none"
          style={{ touchAction: swipes ? 'none' : 'manipulation', WebkitTouchCallout: 'none' }}
          onPointerDown={(event) => {
            if (event.button !== 0) return
            event.currentTarget.setPointerCapture(event.pointerId)
            const contact = contactOf(event)
            tell('down', contact)
            gestures.down(event.pointerId, contact, event.timeStamp)
          }}
          onPointerMove={(event) => {
            if (!event.currentTarget.hasPointerCapture(event.pointerId)) return
            const contact = contactOf(event)
            tell('move', contact)
            gestures.move(event.pointerId, contact, event.timeStamp)
          }}
          onPointerUp={(event) => {
            const contact = contactOf(event)
            tell('up', contact)
            gestures.up(event.pointerId, contact, event.timeStamp)
          }}
          onPointerCancel={(event) => {
            tell('cancel', contactOf(event))
            gestures.cancel(event.pointerId)
          }}
          onContextMenu={(event) => props.longPressPreview && event.preventDefault()}
        />
      </div>
      {props.overlay && <div className="pointer-events-none absolute inset-0">{props.overlay}</div>}
      {focus && !cropRegion && (
        <button
          type="button"
          className="absolute top-2 right-2 rounded-full bg-black/80 px-2.5 py-1.5 text-white"
          onClick={() => setFocus(null)}
        >
          <ZoomOut size={16} />
        </button>
      )}
    </div>
  )
}

function fadingEdges({ left, top, right, bottom }: Fades): string {
  const along = (direction: string, start: number, end: number) =>
    `linear-gradient(to ${direction}, transparent, #000 ${start}px calc(100% - ${end}px), transparent)`
  return `${along('right', left, right)}, ${along('bottom', top, bottom)}`
}
