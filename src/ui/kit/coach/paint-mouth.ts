import { mix, withAlpha } from '#ui/board/painting/color.ts'
import type { CoachMouthShape } from './appearance.ts'

/** 0 natural, 1 smiling, 2 focused, 3 encouraging. */
export type ExpressionCode = 0 | 1 | 2 | 3

/** The y of both handles of a curve that leaves and ends at `end` and passes `middle` half way. */
const handle = (middle: number, end: number) => (middle - 0.25 * end) / 0.75

/**
 * The mouth while it speaks. `shape` runs from -1, round, to 1, wide; `open` from 0 to 1.
 */
export function paintCoachMouth(
  context: CanvasRenderingContext2D,
  mouth: CoachMouthShape,
  expression: ExpressionCode,
  shape: number,
  open: number,
) {
  const [x, centerY] = mouth.center
  const lift = [mouth.restLift, mouth.restLift + 0.3, -0.04, mouth.restLift + 0.18][expression]!
  const corner = centerY - 1.75 * lift + 0.32 * open
  const base = corner + 1.35 * lift
  const upper = base - 0.26 * mouth.openDepth * open
  const lower = base + 1.24 * mouth.openDepth * open
  const [over, under] = [handle(upper, corner), handle(lower, corner)]
  const half = mouth.halfWidth * (1 - 0.05 * open + 0.13 * shape * open + 0.16 * lift)
  const [left, right] = [x - half, x + half]

  if (open > 0.02) {
    const opening = new Path2D()
    opening.moveTo(left, corner)
    opening.bezierCurveTo(x - 0.5 * half, over, x + 0.5 * half, over, right, corner)
    opening.bezierCurveTo(x + 0.56 * half, under, x - 0.56 * half, under, left, corner)
    context.save()
    context.clip(opening)
    context.fillStyle = '#5a2529'
    context.fillRect(left - 1, upper - 2, right - left + 2, lower - upper + 4)
    if (open > 0.16) {
      const top = lower - 0.44 * (lower - upper)
      context.fillStyle = '#e07a73'
      context.beginPath()
      context.ellipse(x, (top + lower + 2.5) / 2, 0.64 * half, (lower + 2.5 - top) / 2, 0, 0, 2 * Math.PI)
      context.fill()
    }
    const teeth = handle(upper + Math.min(3.8, 0.54 * (lower - upper)), corner)
    context.fillStyle = '#fcf9f7'
    context.beginPath()
    context.moveTo(left - 0.5, corner - 1.5)
    context.lineTo(right + 0.5, corner - 1.5)
    context.lineTo(right + 0.5, corner + 0.2)
    context.bezierCurveTo(x + 0.52 * half, teeth, x - 0.52 * half, teeth, left - 0.5, corner + 0.2)
    context.fill()
    context.restore()
  }

  const lip = mouth.lowerLip * (1 - 0.1 * open)
  const shadow = (lower + lip + 1.1 - 0.25 * (corner + 1.2)) / 0.75
  context.lineCap = 'round'
  context.lineWidth = 1.2
  context.strokeStyle = mouth.lipLineColor
  context.beginPath()
  context.moveTo(x - 0.54 * half, corner + 1.2)
  context.bezierCurveTo(x - 0.25 * half, shadow, x + 0.25 * half, shadow, x + 0.54 * half, corner + 1.2)
  context.stroke()

  const rim = (lower + lip - 0.25 * (corner + 0.25)) / 0.75
  const light = context.createLinearGradient(0, corner, 0, lower + lip + 1)
  light.addColorStop(0, mix(mouth.lowerLipColor, '#9e3b35', 0.1))
  light.addColorStop(0.5, mouth.lowerLipColor)
  light.addColorStop(1, mix(mouth.lowerLipColor, '#ffffff', 0.06))
  context.fillStyle = light
  context.beginPath()
  context.moveTo(left - 0.25, corner + 0.15)
  context.bezierCurveTo(x - 0.56 * half, under - 0.15, x + 0.56 * half, under - 0.15, right + 0.25, corner + 0.15)
  context.bezierCurveTo(x + 0.58 * half, rim, x - 0.58 * half, rim, left - 0.25, corner + 0.15)
  context.fill()
  if (mouth.lowerLip >= 3) {
    context.fillStyle = withAlpha('#ffffff', 0.16)
    context.beginPath()
    context.ellipse(x, lower + 0.52 * lip, 0.26 * half, 0.17 * lip, 0, 0, 2 * Math.PI)
    context.fill()
  }

  const thickness = mouth.upperLip * (1 - 0.08 * open)
  const peak = upper - thickness * (0.24 * mouth.bow + 1)
  const dip = upper - thickness * (1 - 0.16 * mouth.bow) + 0.16 * thickness
  context.fillStyle = mouth.upperLipColor
  context.beginPath()
  context.moveTo(left - 0.35, corner - 0.15)
  context.quadraticCurveTo(x - 0.62 * half, peak + 0.18 * thickness, x - 0.22 * half, peak)
  context.quadraticCurveTo(x, dip, x + 0.22 * half, peak)
  context.quadraticCurveTo(x + 0.62 * half, peak + 0.18 * thickness, right + 0.35, corner - 0.15)
  context.bezierCurveTo(x + 0.5 * half, over + 0.15, x - 0.5 * half, over + 0.15, left - 0.35, corner - 0.15)
  context.fill()

  if (open < 0.09) {
    context.strokeStyle = withAlpha(mix(mouth.upperLipColor, '#7a2e2b', 0.36), 0.85 * (1 - open / 0.09))
    context.lineWidth = 0.95
    context.beginPath()
    context.moveTo(left, corner)
    context.bezierCurveTo(x - 0.5 * half, over, x + 0.5 * half, over, right, corner)
    context.stroke()
  }
}
