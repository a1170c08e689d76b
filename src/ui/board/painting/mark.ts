import type { BoardPoint } from '#core/go/stone.ts'
import { type BoardContext, drawText, fillCircle } from './brush.ts'
import { luminance } from './color.ts'

export type BoardMarkupType = 'circle' | 'cross' | 'label' | 'ring' | 'square' | 'triangle'

export interface BoardMark extends BoardPoint {
  readonly type: BoardMarkupType
  readonly label?: string
  /** As "#rrggbb" or "#rrggbbaa". */
  readonly color?: string
}

type Outline = (context: BoardContext, radius: number) => void

const outlines: Readonly<Record<Exclude<BoardMarkupType, 'label'>, Outline>> = {
  circle: (context, radius) => context.arc(0, 0, 0.56 * radius, 0, 2 * Math.PI),
  ring: (context, radius) => context.arc(0, 0, 1.02 * radius, 0, 2 * Math.PI),
  square: (context, radius) => context.rect(-radius / 2, -radius / 2, radius, radius),
  cross: (context, radius) => {
    const arm = 0.5 * radius
    context.moveTo(-arm, -arm)
    context.lineTo(arm, arm)
    context.moveTo(arm, -arm)
    context.lineTo(-arm, arm)
  },
  triangle: (context, radius) => {
    const height = 0.62 * radius
    context.moveTo(0, -height)
    context.lineTo(0.86 * height, 0.5 * height)
    context.lineTo(-0.86 * height, 0.5 * height)
    context.closePath()
  },
}

export function paintMark(
  context: BoardContext,
  { type, label, color }: BoardMark,
  x: number,
  y: number,
  radius: number,
) {
  if (type === 'label') {
    if (!label) return
    const disc = color ?? '#f59e0b'
    fillCircle(context, x, y, 0.62 * radius, disc)
    drawText(context, label, x, y, 0.86 * radius, luminance(disc) > 0.5 ? '#111827' : '#ffffff')
    return
  }
  context.save()
  context.translate(x, y)
  context.lineCap = 'round'
  context.lineJoin = 'round'
  context.beginPath()
  outlines[type](context, radius)
  const line = color ?? (type === 'cross' ? '#d92323' : '#1d4ed8')
  strokeWithHalo(context, line, Math.max(2, 0.15 * radius), () => context.stroke())
  context.restore()
}

/** A thin halo keeps a mark readable on every board and on both stones. */
export function strokeWithHalo(context: BoardContext, color: string, width: number, stroke: () => void) {
  context.strokeStyle = luminance(color) > 0.5 ? '#00000099' : '#ffffffb3'
  context.lineWidth = width + 1.4
  stroke()
  context.strokeStyle = color
  context.lineWidth = width
  stroke()
}
