import { type BoardContext, linearGradient, type Stops } from './brush.ts'
import { paintFrame } from './frame.ts'

export function paintInkJade(context: BoardContext, side: number, margin: number, framed: boolean) {
  const box = { x: 0, y: 0, width: side, height: side }
  context.fillStyle = linearGradient(
    context,
    box,
    [-1, -1],
    [1, 1],
    [
      [0, '#2b756a00'],
      [0.28, '#3e8a7c24'],
      [0.52, '#cec7b10d'],
      [1, '#171b2800'],
    ],
  )
  context.fillRect(0, 0, side, side)
  if (!framed) return
  const width = Math.min(0.34 * margin, 0.018 * side)
  const stops: Stops = [
    [0, '#4a5360'],
    [0.5, '#2a303d'],
    [1, '#101521'],
  ]
  paintFrame(context, side, width, stops, '#5f777c40')
}
