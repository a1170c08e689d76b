import type { ReactNode } from 'react'
import type { BoardPoint, BoardRegion, Move, StoneColor } from '#core/go/stone.ts'
import type { BoardEffect } from './painting/effect.ts'
import type { BoardMark } from './painting/mark.ts'
import type { BoardStyle } from './painting/style.ts'
import type { Offset } from './shape/geometry.ts'

/** A finger or mouse on the board: the point under it, and its place in the view as the person sees it. */
export interface BoardTouch {
  readonly point: BoardPoint | null
  readonly position: Offset
}

export interface PreviewPoint extends BoardPoint {
  readonly color?: StoneColor
}

export interface BoardViewProps {
  /** How people and tests find this board, as "online.game_board". */
  readonly dataKey?: string
  readonly boardSize: number

  // What stands on it
  readonly stones: readonly Move[]
  readonly marks?: readonly BoardMark[]
  readonly lastMove?: BoardPoint | null
  /** Who can't see the board hears of new stones elsewhere. */
  readonly isSilent?: boolean
  /** Their stones are half faded, as dead ones. */
  readonly dimmedPoints?: readonly BoardPoint[]
  readonly territory?: readonly Move[]
  /** By "column,row". Absent: no numbers. */
  readonly moveNumbers?: ReadonlyMap<string, number>
  readonly ghostStone?: Move | null
  /** A point that somebody thinks of, and the colour of the stone that would come there. */
  readonly preview?: PreviewPoint | null
  /** The preview waits for its confirmation, and its stone is shown. */
  readonly confirmMode?: boolean

  // How it looks; absent: as the person's settings say
  readonly style?: BoardStyle
  readonly showCoordinates?: boolean
  readonly perspective?: boolean
  /** The margin around the outer lines, as a share of the side: 0.065, or 0.035 for a board without coordinates. */
  readonly paddingFraction?: number
  readonly cornerRadius?: number
  readonly raised?: boolean
  /** Clockwise. */
  readonly quarterTurns?: number

  // A part of the board
  readonly cropRegion?: BoardRegion | null
  /** More lines around the region. */
  readonly cropMargin?: number
  /** Tilted, a camera moves over the whole board instead of cutting it. */
  readonly perspectiveCamera?: boolean
  /** The view takes the height of the box around it; otherwise it is square. Only the camera makes use of it. */
  readonly fill?: boolean
  /** Dashes where a cut board goes on. */
  readonly showCropEdges?: boolean
  readonly coordinatesWhenCropped?: boolean
  readonly starPointsWhenCropped?: boolean
  readonly extendGridToEdges?: boolean

  // Touch
  /** How far from a point a tap still means it, in lines. Absent: each place belongs to the nearest one. */
  readonly tapReach?: number
  readonly onPointTap?: (column: number, row: number) => void
  /** The same tap with its place in the view and the distance of two lines; called first. */
  readonly onPointTapAt?: (column: number, row: number, position: Offset, cell: number) => void
  /** Enter on the preview. Fingers have other ways to confirm it. */
  readonly onPreviewPress?: () => void
  /** Asked once of each point that is tapped, so that it may say why not. */
  readonly canTapPoint?: (column: number, row: number) => boolean
  /** Follows a finger from its first contact on, and hears null when it has left; for the loupe. */
  readonly onTouch?: (touch: BoardTouch | null) => void
  /** Where a finger that slid on leaves the board. Absent: sliding chooses nothing. */
  readonly onPointSlideTo?: (column: number, row: number) => void
  readonly onSwipeStart?: (position: Offset) => void
  readonly onSwipeUpdate?: (delta: Offset) => void
  /** In pixels per second. */
  readonly onSwipeEnd?: (velocity: Offset) => void
  readonly onSwipeCancel?: () => void
  /** Taps do nothing just now, but will again: the keys stay where they are. */
  readonly awaitsTaps?: boolean
  /** A finger that stays shows its point and moves it along; where it leaves, nothing is placed. */
  readonly longPressPreview?: boolean
  /** A double tap zooms onto a point, on boards of ten lines and more. */
  readonly focusZoom?: boolean
  readonly tapPulse?: boolean

  // Motion
  readonly layers?: readonly BoardEffect[]
  /** A new key plays the layers again. */
  readonly layersKey?: string
  /** "pop", "drop", or another name for a soft entry; "current" and "none" stand still. */
  readonly placementAnimation?: string
  /** "burst", or another name to shrink away; "current" and "none" stand still. */
  readonly removalAnimation?: string

  /** Lies above the board and takes no touches. */
  readonly overlay?: ReactNode
}
