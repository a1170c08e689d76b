import type { Offset } from '../shape/geometry.ts'

export interface Box {
  readonly x: number
  readonly y: number
  readonly width: number
  readonly height: number
}

/** A place in a box: -1 is its left or top edge, 0 the middle, 1 its right or bottom edge. */
type Alignment = readonly [x: number, y: number]

/** Colours by their place on the way, from 0 to 1. */
export type Stops = readonly (readonly [place: number, color: string])[]

export function squareAround(x: number, y: number, side: number): Box {
  return { x: x - side / 2, y: y - side / 2, width: side, height: side }
}

function placeIn(box: Box, [x, y]: Alignment): [x: number, y: number] {
  return [box.x + (box.width * (1 + x)) / 2, box.y + (box.height * (1 + y)) / 2]
}

function colored(gradient: CanvasGradient, stops: Stops): CanvasGradient {
  for (const [place, color] of stops) gradient.addColorStop(place, color)
  return gradient
}

/** The radius is a share of the box's shorter side. */
export function radialGradient(
  context: BoardContext,
  box: Box,
  center: Alignment,
  radius: number,
  stops: Stops,
): CanvasGradient {
  const [x, y] = placeIn(box, center)
  return colored(context.createRadialGradient(x, y, 0, x, y, radius * Math.min(box.width, box.height)), stops)
}

export function linearGradient(
  context: BoardContext,
  box: Box,
  from: Alignment,
  to: Alignment,
  stops: Stops,
): CanvasGradient {
  return colored(context.createLinearGradient(...placeIn(box, from), ...placeIn(box, to)), stops)
}

/** What painters draw on: a canvas of the board or a picture in memory. */
export type BoardContext = CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D

export function fillCircle(context: BoardContext, x: number, y: number, radius: number, fill: string | CanvasGradient) {
  context.fillStyle = fill
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.fill()
}

export function strokeCircle(
  context: BoardContext,
  x: number,
  y: number,
  radius: number,
  width: number,
  color: string,
) {
  context.strokeStyle = color
  context.lineWidth = width
  context.beginPath()
  context.arc(x, y, radius, 0, 2 * Math.PI)
  context.stroke()
}

export type Line = readonly [from: Offset, to: Offset]

export function strokeLines(
  context: BoardContext,
  color: string,
  width: number,
  lines: readonly Line[],
  dash: readonly number[] = [],
) {
  context.setLineDash(dash)
  context.strokeStyle = color
  context.lineWidth = width
  context.lineCap = 'round'
  context.beginPath()
  for (const [from, to] of lines) {
    context.moveTo(from.x, from.y)
    context.lineTo(to.x, to.y)
  }
  context.stroke()
  context.setLineDash([])
}

export function fillOval(context: BoardContext, box: Box, fill: string | CanvasGradient) {
  context.fillStyle = fill
  context.beginPath()
  context.ellipse(box.x + box.width / 2, box.y + box.height / 2, box.width / 2, box.height / 2, 0, 0, 2 * Math.PI)
  context.fill()
}

export function drawText(
  context: BoardContext,
  text: string,
  x: number,
  y: number,
  size: number,
  color: string,
  weight = 600,
) {
  context.font = `${weight} ${size}px system-ui, sans-serif`
  context.fillStyle = color
  context.textAlign = 'center'
  // Digits and capitals are about 0.72 of the size high; their common line looks calmer than each one's own middle.
  context.fillText(text, x, y + 0.36 * size)
}
