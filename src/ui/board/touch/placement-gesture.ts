import { type BoardPoint, samePoint } from '#core/go/stone.ts'

/** How a chosen point becomes a move: a button, a second tap, or a swipe. */
export type MovePlacementMode = 'confirm' | 'doubleTap' | 'swipe'

export type SwipeOutcome = 'none' | 'confirm' | 'cancel'

/** Down plays, up takes back. A short drag counts when it ends in a quick flick the same way. */
export function classifySwipe(
  dx: number,
  dy: number,
  velocityX?: number | null,
  velocityY?: number | null,
): SwipeOutcome {
  if (Math.abs(dy) < 1.2 * Math.abs(dx)) return 'none'
  const flicked =
    velocityY != null &&
    Math.abs(velocityY) >= 320 &&
    Math.abs(velocityY) >= 1.2 * Math.abs(velocityX ?? 0) &&
    Math.abs(dy) >= 20 &&
    dy * velocityY > 0
  if (!flicked && Math.abs(dy) < 48) return 'none'
  return dy > 0 ? 'confirm' : 'cancel'
}

const doubleTapMs = 450

/** Whether a tap at `now` is the second one on the pending point. Times are in milliseconds. */
export function isDoubleTap(
  now: number,
  point: BoardPoint,
  lastTapAt: number | null,
  pendingPoint: BoardPoint | null,
): boolean {
  if (lastTapAt === null || !pendingPoint) return false
  const waited = now - lastTapAt
  return waited >= 0 && waited <= doubleTapMs && samePoint(point, pendingPoint)
}
