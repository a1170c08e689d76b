import type { BoardPoint, BoardRegion } from '#core/go/stone.ts'
import { contains } from '../shape/extent.ts'
import { type Offset, placeOf } from '../shape/geometry.ts'
import { type BoardContext, fillCircle, strokeCircle } from './brush.ts'
import { withAlpha } from './color.ts'
import { grainOf } from './point-look.ts'
import type { BoardScene } from './scene.ts'
import type { StoneImages } from './stone-images.ts'

/** Something that happens over the board for a moment. */
export interface BoardEffect {
  readonly id: string
  /** "area-glow", "board-shake", "celebrate-small", "path-trace", "stone-wobble", "capture-burst"; others pulse. */
  readonly kind: string
  /** "added-stones", "removed-stones", "marks" and "last-move" find their points by themselves. */
  readonly target: string
  readonly points: readonly BoardPoint[]
  readonly region?: BoardRegion | null
  readonly delayMs: number
  readonly durationMs: number
  readonly repeat: number
  readonly tone: string
  readonly intensity: string
}

const toneColors: Readonly<Record<string, string>> = {
  success: '#22c55e',
  warning: '#f59e0b',
  danger: '#ef4444',
  neutral: '#64748b',
}

const strengths: Readonly<Record<string, number>> = { subtle: 0.78, strong: 1.25 }

/** What an effect needs at one moment of its cycle. */
interface Moment {
  readonly context: BoardContext
  readonly scene: BoardScene
  readonly images: StoneImages
  readonly effect: BoardEffect
  readonly tone: string
  readonly strength: number
  /** From 0 to 1. */
  readonly phase: number
}

const stillOnly = new Set(['stone-wobble', 'capture-burst', 'path-trace', 'board-shake', 'celebrate-small'])

/** Where in its cycle an effect is, or null before and after its time. */
export function effectPhase({ delayMs, durationMs, repeat }: BoardEffect, elapsed: number): number | null {
  const progress = (elapsed - delayMs) / durationMs
  if (!(progress >= 0 && progress <= repeat)) return null
  return progress === repeat ? 1 : progress % 1
}

export function paintEffect(
  context: BoardContext,
  scene: BoardScene,
  images: StoneImages,
  effect: BoardEffect,
  elapsed: number,
  reduceMotion: boolean,
) {
  const phase = effectPhase(effect, elapsed)
  if (phase === null || (reduceMotion && stillOnly.has(effect.kind))) return
  const moment: Moment = {
    context,
    scene,
    images,
    effect,
    tone: toneColors[effect.tone] ?? '#0ea5e9',
    strength: strengths[effect.intensity] ?? 1,
    phase: reduceMotion ? 0.55 : phase,
  }
  if (effect.kind === 'area-glow' && effect.region) {
    paintAreaGlow(moment, effect.region)
    return
  }
  const paintWhole = wholeEffects[effect.kind]
  if (paintWhole) {
    paintWhole(moment)
    return
  }
  const paintPoint = pointEffects[effect.kind] ?? paintRing
  const { geometry } = scene
  for (const point of effect.points) {
    if (contains(geometry.extent, point)) paintPoint(moment, placeOf(geometry, point.column, point.row), point)
  }
}

function paintAreaGlow({ context, scene: { geometry }, tone, strength, phase }: Moment, region: BoardRegion) {
  const radius = geometry.stoneRadius
  const from = placeOf(geometry, region.left, region.top)
  const to = placeOf(geometry, region.right, region.bottom)
  context.fillStyle = withAlpha(tone, 0.1 + 0.18 * Math.sin(Math.PI * phase))
  context.beginPath()
  context.roundRect(
    Math.min(from.x, to.x) - radius,
    Math.min(from.y, to.y) - radius,
    Math.abs(to.x - from.x) + 2 * radius,
    Math.abs(to.y - from.y) + 2 * radius,
    0.5 * radius * strength,
  )
  context.fill()
}

/** Big enough to be seen among the stones of a phone's full board. */
function sparkRadius(stoneRadius: number, strength: number): number {
  return Math.max(2.5, 0.11 * stoneRadius) * strength
}

const wholeEffects: Readonly<Record<string, (moment: Moment) => void>> = {
  'board-shake': ({ context, scene: { geometry }, tone, phase }) => {
    context.strokeStyle = withAlpha(tone, 0.18 * (1 - phase))
    context.lineWidth = 0.18 * geometry.stoneRadius
    context.strokeRect(0, 0, geometry.side, geometry.side)
  },

  'celebrate-small': ({ context, scene: { geometry }, tone, strength, phase }) => {
    const { extent, stoneRadius } = geometry
    const columns = extent.right - extent.left + 1
    const rows = extent.bottom - extent.top + 1
    for (let particle = 0; particle < 12; particle++) {
      const column = extent.left + ((7 * particle) % columns)
      const row = extent.top + ((5 * particle) % rows)
      const { x, y } = placeOf(geometry, column, row)
      const rise = stoneRadius * phase * ((particle % 3) + 1.5)
      const color = particle % 2 ? '#facc15' : tone
      fillCircle(context, x, y - rise, sparkRadius(stoneRadius, strength), withAlpha(color, 1 - phase))
    }
  },

  'path-trace': ({ context, scene: { geometry }, effect, tone, strength, phase }) => {
    const path = effect.points
      .filter((point) => contains(geometry.extent, point))
      .map(({ column, row }) => placeOf(geometry, column, row))
    if (path.length < 2) return
    const way = phase * (path.length - 1)
    const reached = Math.floor(way)
    context.strokeStyle = tone
    context.lineWidth = Math.max(2, 0.16 * geometry.stoneRadius * strength)
    context.lineCap = 'round'
    context.lineJoin = 'round'
    context.beginPath()
    for (const { x, y } of path.slice(0, reached + 1)) context.lineTo(x, y)
    const [last, next] = [path[reached]!, path[reached + 1]]
    if (next) context.lineTo(last.x + (next.x - last.x) * (way - reached), last.y + (next.y - last.y) * (way - reached))
    context.stroke()
  },
}

const pointEffects: Readonly<Record<string, (moment: Moment, place: Offset, point: BoardPoint) => void>> = {
  'stone-wobble': ({ context, scene, images, strength, phase }, { x, y }, point) => {
    const stone = scene.stones.find(({ column, row }) => column === point.column && row === point.row)
    if (!stone) return
    const sway = Math.sin(4 * Math.PI * phase) * 0.12 * scene.geometry.stoneRadius * strength
    const scale = 1 + 0.06 * strength * Math.sin(Math.PI * phase)
    images.draw(context, stone.color, x + sway, y, { scale, grain: grainOf(point) })
  },

  'capture-burst': ({ context, scene: { geometry }, tone, strength, phase }, { x, y }) => {
    const radius = geometry.stoneRadius
    const distance = radius * (0.3 + 1.4 * phase)
    for (let spark = 0; spark < 6; spark++) {
      const angle = (spark * Math.PI) / 3
      const [sparkX, sparkY] = [x + distance * Math.cos(angle), y + distance * Math.sin(angle)]
      fillCircle(context, sparkX, sparkY, sparkRadius(radius, strength) * (1 - phase), withAlpha(tone, 1 - phase))
    }
  },
}

function paintRing({ context, scene: { geometry }, tone, strength, phase }: Moment, { x, y }: Offset) {
  const radius = geometry.stoneRadius
  const color = withAlpha(tone, 0.9 * (1 - phase))
  strokeCircle(context, x, y, radius * strength * (0.65 + 1.15 * phase), Math.max(2, 0.14 * radius), color)
}
