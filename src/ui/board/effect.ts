import type { BoardPoint } from '#core/go/stone.ts'
import type { BoardRegion } from './window.ts'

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
