import { formatColumnLabel } from '#core/go/notation.ts'
import { starPointsFor } from '#core/go/star-points.ts'
import { contains, isWholeBoard } from '../shape/extent.ts'
import { type BoardGeometry, placeOf } from '../shape/geometry.ts'
import { type BoardContext, drawText, fillCircle, type Line, linearGradient, type Stops, strokeLines } from './brush.ts'
import { opaqueOn, withAlpha } from './color.ts'
import { paintFrame } from './frame.ts'
import { paintGalaxy } from './galaxy.ts'
import { paintInkJade } from './ink-jade.ts'
import type { BoardScene } from './scene.ts'

const tiltedLight: Stops = [
  [0, '#fff4d628'],
  [0.48, '#00000000'],
  [1, '#5c320e2e'],
]

const flatFrame: Stops = [
  [0, '#fff0cb72'],
  [0.5, '#a0642512'],
  [1, '#532c1280'],
]

/** The board without anything on it. */
export function paintSurface(context: BoardContext, scene: BoardScene) {
  const { geometry, style, perspective } = scene
  const { side } = geometry
  const box = { x: 0, y: 0, width: side, height: side }
  const whole = isWholeBoard(geometry.extent, geometry.boardSize)

  context.fillStyle = linearGradient(context, box, [-1, -1], [1, 1], surfaceStops(scene))
  context.fillRect(0, 0, side, side)
  if (style.woodTexture && whole) {
    if (perspective) paintTiltedEdges(context, side)
    else paintFrame(context, side, Math.min(4, Math.max(1, 0.28 * geometry.margin)), flatFrame)
  }
  if (style.galaxySurface) paintGalaxy(context, side, whole)
  if (style.inkJadeSurface) paintInkJade(context, side, geometry.margin, whole)

  paintGrid(context, scene, whole)
  if (whole || scene.starPointsWhenCropped) {
    const radius = (geometry.boardSize < 19 ? 0.1 : 0.11) * geometry.cell
    // Else the lines would show through as a cross.
    const color = opaqueOn(style.surfaceStart, style.starPointColor)
    for (const point of starPointsFor(geometry.boardSize)) {
      if (!contains(geometry.extent, point)) continue
      const { x, y } = placeOf(geometry, point.column, point.row)
      fillCircle(context, x, y, radius, color)
    }
  }
  if (scene.showCoordinates && (whole || scene.coordinatesWhenCropped)) paintCoordinates(context, scene, whole)
  if (scene.showCropEdges && !whole) paintCropEdges(context, scene)
}

function surfaceStops({ style, perspective }: BoardScene): Stops {
  if (!style.woodTexture)
    return [
      [0, style.surfaceStart],
      [1, style.surfaceEnd],
    ]
  if (perspective) return tiltedLight
  return [
    [0, withAlpha(style.surfaceStart, 0.18)],
    [1, withAlpha(style.surfaceEnd, 0.24)],
  ]
}

function paintTiltedEdges(context: BoardContext, side: number) {
  const far = side - 1.5
  strokeLines(context, '#ffe8b666', 1.3, [
    [
      { x: 1.5, y: 1.5 },
      { x: far, y: 1.5 },
    ],
    [
      { x: 1.5, y: 1.5 },
      { x: 1.5, y: far },
    ],
  ])
  strokeLines(context, '#4b240840', 1.6, [
    [
      { x: 1.5, y: far },
      { x: far, y: far },
    ],
    [
      { x: far, y: 1.5 },
      { x: far, y: far },
    ],
  ])
  context.strokeStyle = '#3e1f0899'
  context.lineWidth = 1.8
  context.strokeRect(0, 0, side, side)
}

function linesOn(geometry: BoardGeometry) {
  return (fromColumn: number, fromRow: number, toColumn: number, toRow: number): Line => [
    placeOf(geometry, fromColumn, fromRow),
    placeOf(geometry, toColumn, toRow),
  ]
}

/** Lines along columns and rows, sharp on every screen: they cover whole device pixels. */
function ruleLines(context: BoardContext, { pixelRatio }: BoardGeometry, color: string, width: number, lines: Line[]) {
  const pixels = Math.max(1, Math.round(width * pixelRatio))
  const before = Math.floor(pixels / 2) / pixelRatio
  const thickness = pixels / pixelRatio
  context.fillStyle = color
  context.beginPath()
  for (const [from, to] of lines) {
    const [x, y] = [Math.min(from.x, to.x), Math.min(from.y, to.y)]
    context.rect(x - before, y - before, Math.abs(to.x - from.x) + thickness, Math.abs(to.y - from.y) + thickness)
  }
  context.fill()
}

function paintGrid(context: BoardContext, scene: BoardScene, whole: boolean) {
  const { geometry, style } = scene
  const { extent, cell, boardSize } = geometry
  const { top, left, bottom, right } = extent
  const last = boardSize - 1
  const fine = style.inkJadeSurface || style.galaxySurface
  const width = fine ? Math.max(0.65, 0.022 * cell) : Math.max(1, 0.025 * cell)
  const borderWidth = fine ? Math.max(1, 0.032 * cell) : Math.max(1.6, 0.04 * cell)

  const line = linesOn(geometry)
  const columns = Array.from({ length: right - left + 1 }, (_, index) => left + index)
  const rows = Array.from({ length: bottom - top + 1 }, (_, index) => top + index)

  ruleLines(context, geometry, style.gridColor, width, [
    ...columns.filter((column) => column > 0 && column < last).map((column) => line(column, top, column, bottom)),
    ...rows.filter((row) => row > 0 && row < last).map((row) => line(left, row, right, row)),
  ])

  if (scene.extendGridToEdges && !whole) {
    const beyond = geometry.margin / cell
    ruleLines(context, geometry, withAlpha(style.gridColor, 0.58), width, [
      ...(top > 0 ? columns.map((column) => line(column, top, column, top - beyond)) : []),
      ...(bottom < last ? columns.map((column) => line(column, bottom, column, bottom + beyond)) : []),
      ...(left > 0 ? rows.map((row) => line(left, row, left - beyond, row)) : []),
      ...(right < last ? rows.map((row) => line(right, row, right + beyond, row)) : []),
    ])
  }

  ruleLines(context, geometry, style.borderColor, borderWidth, [
    ...(top === 0 ? [line(left, 0, right, 0)] : []),
    ...(bottom === last ? [line(left, last, right, last)] : []),
    ...(left === 0 ? [line(0, top, 0, bottom)] : []),
    ...(right === last ? [line(last, top, last, bottom)] : []),
  ])
}

function paintCoordinates(context: BoardContext, { geometry, style }: BoardScene, whole: boolean) {
  const { extent, cell, margin, boardSize } = geometry
  const { top, left, bottom, right } = extent
  const last = boardSize - 1
  const isAround = !whole || style.lettersAround
  // A cut board has larger stones, which reach for the letters.
  const size = Math.max(8, 0.22 * cell, whole ? Math.min(0.46 * margin, 0.5 * cell, 13) : 0)
  const beyond = (0.55 * margin) / cell
  // The themes' faint letters are lost on a tilted phone board.
  const color = withAlpha(style.coordinateColor, 1)
  const write = (text: string, column: number, row: number) => {
    const { x, y } = placeOf(geometry, column, row)
    drawText(context, text, x, y, size, color)
  }
  for (let column = left; column <= right; column++) {
    if (top === 0) write(formatColumnLabel(column), column, -beyond)
    if (bottom === last && isAround) write(formatColumnLabel(column), column, last + beyond)
  }
  for (let row = top; row <= bottom; row++) {
    if (left === 0) write(String(boardSize - row), -beyond, row)
    if (right === last && isAround) write(String(boardSize - row), last + beyond, row)
  }
}

/** Dashes where the board goes on. */
function paintCropEdges(context: BoardContext, { geometry, style }: BoardScene) {
  const { extent, cell, side, boardSize } = geometry
  const last = boardSize - 1
  const rim = Math.max(1, 0.08 * cell)
  const start = Math.min(0.75 * cell, Math.max(2, 0.08 * side))
  const [far, end] = [side - rim, side - start]
  const line = (fromX: number, fromY: number, toX: number, toY: number): Line => [
    { x: fromX, y: fromY },
    { x: toX, y: toY },
  ]
  const lines = [
    ...(extent.top > 0 ? [line(start, rim, end, rim)] : []),
    ...(extent.right < last ? [line(far, start, far, end)] : []),
    ...(extent.bottom < last ? [line(start, far, end, far)] : []),
    ...(extent.left > 0 ? [line(rim, start, rim, end)] : []),
  ]
  strokeLines(context, withAlpha(style.gridColor, 0.34), 1, lines, [4, 5])
}
