import { ZoomOut } from 'lucide-react'
import { useRef, useState } from 'react'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import { hapticsProvider } from '#core/platform/haptics.ts'
import { useService } from '../services.ts'
import { useOwnTexts, useTexts } from '../texts.ts'
import { useBoardAppearance } from './appearance.ts'
import { BoardBase } from './painting/board-base.tsx'
import { BoardLayers } from './painting/board-layers.tsx'
import { boardStyleForTheme, woodColor, woodSurface } from './painting/style.ts'
import type { BoardViewProps } from './props.ts'
import type { Fades } from './shape/camera.ts'
import { isWholeBoard, regionAround } from './shape/extent.ts'
import { type Offset, placeOf } from './shape/geometry.ts'
import { boardLayout } from './shape/layout.ts'
import { useBox } from './shape/use-box.ts'
import { BoardNews, useSpokenPoint } from './spoken-board.tsx'
import { boardTexts } from './texts.ts'
import type { Contact } from './touch/gestures.ts'
import { TapPulse } from './touch/tap-pulse.tsx'
import { TouchPlane } from './touch/touch-plane.tsx'

export type { BoardEffect } from './painting/effect.ts'
export type { BoardMark } from './painting/mark.ts'
export type { BoardTouch, BoardViewProps } from './props.ts'

const nothing: readonly never[] = []
const doubleTapMs = 320

/** The Go board of every screen. It fills the width it is given and tells which points are tapped. */
export function BoardView(props: BoardViewProps) {
  const { boardSize, stones, marks = nothing, lastMove = null, cropRegion = null, cropMargin = 1 } = props
  const { onPointTap, onPointTapAt, onPointSlideTo, onSwipeStart, onSwipeUpdate, onSwipeEnd, onSwipeCancel } = props
  const appearance = useBoardAppearance()
  const haptics = useService(hapticsProvider)
  const texts = useTexts()
  const own = useOwnTexts(boardTexts)
  const tell = useSpokenPoint(props)
  const perspective = props.perspective ?? appearance.board3d
  const style = props.style ?? boardStyleForTheme(appearance.boardTexture, appearance.stoneStyle)

  const [focus, setFocus] = useState<BoardPoint | null>(null)
  const [held, setHeld] = useState<BoardPoint | null>(null)
  const [pulse, setPulse] = useState<{ readonly point: BoardPoint; readonly at: number } | null>(null)
  const [hasPointButtons, setPointButtons] = useState(false)
  const [tapped, setTapped] = useState<BoardPoint | null>(null)
  const lastTap = useRef<{ readonly point: BoardPoint; readonly at: number }>(null)

  const view = useRef<HTMLDivElement>(null)
  const layout = boardLayout(useBox(view), {
    boardSize,
    region: cropRegion ?? (focus && regionAround(focus, boardSize)),
    cropMargin,
    quarterTurns: props.quarterTurns ?? 0,
    paddingFraction: props.paddingFraction ?? 0.065,
    perspective,
    perspectiveCamera: props.perspectiveCamera ?? false,
  })
  const { geometry, projection, enlarged, fades } = layout
  const cropped = !isWholeBoard(geometry.extent, boardSize)
  const isCutOut = cropped && props.showCropEdges
  const canZoom = Boolean(props.focusZoom && !cropRegion && boardSize >= 10)

  const isAllowed = ({ column, row }: BoardPoint) => props.canTapPoint?.(column, row) !== false

  const answerTouch = (point: BoardPoint) => {
    haptics.play('selection')
    setTapped(point)
    if (props.tapPulse) setPulse({ point, at: performance.now() })
  }

  const isReached = (point: BoardPoint, place: Offset) => {
    const { x, y } = placeOf(geometry, point.column, point.row)
    const distance = Math.hypot(place.x - x / geometry.cell, place.y - y / geometry.cell)
    return distance <= (props.tapReach ?? Number.POSITIVE_INFINITY)
  }

  const tap = ({ point, position, place }: Contact) => {
    if (!point || !isReached(point, place) || !isAllowed(point)) return
    const now = performance.now()
    if (canZoom) {
      const before = lastTap.current
      const isSecond = before && samePoint(before.point, point) && now - before.at < doubleTapMs
      lastTap.current = isSecond ? null : { point, at: now }
      if (isSecond) {
        haptics.play('light')
        setFocus(focus && samePoint(focus, point) ? null : point)
        return
      }
    }
    if (!onPointTap && !onPointTapAt) return
    answerTouch(point)
    onPointTapAt?.(point.column, point.row, position, geometry.cell)
    onPointTap?.(point.column, point.row)
  }

  const press = (contact: Contact) => {
    const { preview, onPreviewPress } = props
    if (onPreviewPress && preview && contact.point && samePoint(preview, contact.point)) onPreviewPress()
    else tap(contact)
  }

  const slideTo = ({ point }: Contact) => {
    if (!point || !isAllowed(point)) return
    answerTouch(point)
    onPointSlideTo?.(point.column, point.row)
  }

  const hold = (point: BoardPoint | null) => {
    if (point && !isAllowed(point)) return
    if (point && !held) haptics.play('medium')
    setHeld((before) => (before && point && samePoint(before, point) ? before : point))
  }

  const swipes = onSwipeStart || onSwipeUpdate || onSwipeEnd
  const takesTouches = onPointTap || onPointTapAt || onPointSlideTo || swipes || canZoom || props.awaitsTaps

  return (
    <div
      ref={view}
      data-key={props.dataKey}
      className={`relative overflow-hidden ${props.fill ? 'h-full w-full' : 'aspect-square w-full'}`}
      style={
        fades
          ? { maskImage: fadingEdges(fades), maskComposite: 'intersect' }
          : {
              borderRadius: props.cornerRadius,
              background: isCutOut ? '#4c311333' : undefined,
              boxShadow:
                props.raised && !perspective ? (isCutOut ? '0 5px 12px #633f1428' : raisedShadow(1)) : undefined,
            }
      }
    >
      {takesTouches && (
        // Who can't see the board gets by it in one step. Browsers lead the taps beside a button to it, however small it
        // is, so touches pass through; but on iPhones, which lead none to so small a place, the reader itself touches it.
        <button
          type="button"
          tabIndex={-1}
          aria-label={texts.board}
          aria-expanded={hasPointButtons}
          className="pointer-events-none absolute top-1/2 left-0 z-1 size-px opacity-0 supports-[-webkit-touch-callout:none]:pointer-events-auto"
          onClick={() => setPointButtons(!hasPointButtons)}
        />
      )}
      {projection && !cropped && (
        <BoardBase projection={projection} color={style.woodTexture ? undefined : style.surfaceEnd} />
      )}
      <div
        data-key={projection ? 'board.perspective' : undefined}
        className="absolute top-0 left-0 origin-top-left"
        style={{
          width: geometry.side * enlarged,
          height: geometry.side * enlarged,
          transform: layout.transform,
          background: style.woodTexture ? `${woodColor} ${woodSurface} center / cover` : undefined,
          borderRadius: fades ? 0 : (props.cornerRadius ?? 0) * enlarged,
          boxShadow: props.raised && perspective && !fades ? raisedShadow(enlarged) : undefined,
          // Without it the long sides of a tilted board have saw-teeth.
          outline: '1px solid transparent',
        }}
      >
        <BoardLayers
          scene={{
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
            preview: props.preview ?? held,
            confirmMode: Boolean(props.confirmMode && props.preview),
          }}
          posture={{
            stones,
            marks,
            lastMove,
            layers: props.layers ?? nothing,
            layersKey: props.layersKey,
            placementAnimation: props.placementAnimation ?? 'current',
            removalAnimation: props.removalAnimation ?? 'current',
          }}
        />
        {pulse && <TapPulse key={pulse.at} geometry={geometry} point={pulse.point} enlarged={enlarged} />}
        {takesTouches && (
          <TouchPlane
            layout={layout}
            tap={tap}
            press={press}
            tell={tell}
            hasPointButtons={hasPointButtons}
            touch={props.onTouch}
            slide={onPointSlideTo && slideTo}
            preview={props.longPressPreview && onPointTap ? hold : undefined}
            swipe={
              swipes
                ? { start: onSwipeStart, update: onSwipeUpdate, end: onSwipeEnd, cancel: onSwipeCancel }
                : undefined
            }
          />
        )}
      </div>
      {!props.isSilent && (takesTouches || lastMove) && <BoardNews {...props} own={tapped} />}
      {props.overlay && <div className="pointer-events-none absolute inset-0">{props.overlay}</div>}
      {focus && !cropRegion && (
        <button
          type="button"
          aria-label={own.showWholeBoard}
          className="absolute right-2 rounded-full bg-black/80 px-2.5 py-1.5 text-white after:absolute after:-inset-2"
          // What a seat cuts off above a tilted board can't be seen.
          style={{ top: 'calc((1 - var(--seen, 1)) * 50% + 8px)' }}
          onClick={() => setFocus(null)}
        >
          <ZoomOut size={16} />
        </button>
      )}
    </div>
  )
}

function raisedShadow(enlarged: number): string {
  return `0 ${8 * enlarged}px ${16 * enlarged}px #00000033`
}

function fadingEdges({ left, top, right, bottom }: Fades): string {
  const along = (direction: string, start: number, end: number) =>
    `linear-gradient(to ${direction}, transparent, #000 ${start}px calc(100% - ${end}px), transparent)`
  return `${along('right', left, right)}, ${along('bottom', top, bottom)}`
}
