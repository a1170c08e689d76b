import { type BoardContext, linearGradient, type Stops } from './brush.ts'

/** A band along the edge of the board, lit from the upper left, and a fine line along its inner side. */
export function paintFrame(context: BoardContext, side: number, width: number, stops: Stops, innerLine?: string) {
  context.fillStyle = linearGradient(context, { x: 0, y: 0, width: side, height: side }, [-1, -1], [1, 1], stops)
  context.beginPath()
  context.rect(0, 0, side, side)
  context.rect(width, width, side - 2 * width, side - 2 * width)
  context.fill('evenodd')
  if (!innerLine) return
  context.strokeStyle = innerLine
  context.lineWidth = 0.8
  context.strokeRect(width, width, side - 2 * width, side - 2 * width)
}
