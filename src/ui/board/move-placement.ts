import { makeAutoObservable } from 'mobx'
import { type BoardPoint, samePoint } from '#core/go/stone.ts'
import type { Haptics } from '#core/platform/haptics.ts'
import type { Offset } from './shape/geometry.ts'
import { classifySwipe, isDoubleTap, type MovePlacementMode, type SwipeOutcome } from './touch/placement-gesture.ts'

export type { MovePlacementMode } from './touch/placement-gesture.ts'

interface PendingMove {
  readonly point: BoardPoint
  /** Only while a second tap may play it. */
  readonly tappedAt: number | null
}

interface Swipe {
  readonly dx: number
  readonly dy: number
  readonly outcome: SwipeOutcome
}

/** Turns touches of a board into moves. A tap chooses a point; the mode says what plays it. */
export class MovePlacement {
  /** Where only a button plays, a second tap on the chosen point does so too, however late. */
  playsSecondTap = false

  private chosen: PendingMove | null = null
  private swipe: Swipe | null = null
  private hapticGiven = false

  /** Without a mode a tap plays at once. */
  constructor(
    private readonly onPlay: (column: number, row: number) => void,
    private readonly haptics: Haptics,
    public mode: MovePlacementMode | null = null,
  ) {
    makeAutoObservable<this, 'onPlay' | 'haptics' | 'hapticGiven'>(
      this,
      { onPlay: false, haptics: false, hapticGiven: false },
      { autoBind: true, deep: false },
    )
  }

  get pending(): BoardPoint | null {
    return this.chosen?.point ?? null
  }

  get dragging(): boolean {
    return this.swipe !== null
  }

  /** What letting go would do. */
  get outcome(): SwipeOutcome {
    return this.swipe?.outcome ?? 'none'
  }

  /** Whether swipes belong to the board and not to the page. */
  get takesSwipes(): boolean {
    return this.mode === 'swipe' && this.chosen !== null
  }

  setMode(mode: MovePlacementMode | null) {
    if (mode === this.mode) return
    this.mode = mode
    this.cancelPending()
  }

  tap(column: number, row: number) {
    if (!this.mode) {
      this.onPlay(column, row)
      return
    }
    const point = { column, row }
    const { pending } = this
    const now = Date.now()
    const isSecond =
      this.mode === 'doubleTap'
        ? isDoubleTap(now, point, this.chosen?.tappedAt ?? null, pending)
        : this.playsSecondTap && pending !== null && samePoint(pending, point)
    if (isSecond) {
      this.confirmPending()
      return
    }
    this.choose({ point, tappedAt: this.mode === 'doubleTap' ? now : null })
  }

  /** A finger that slid over the board only chooses, whatever was chosen before. */
  slideTo(column: number, row: number) {
    this.choose({ point: { column, row }, tappedAt: null })
  }

  private choose(move: PendingMove) {
    this.chosen = move
    this.swipe = null
  }

  confirmPending() {
    const { pending } = this
    if (!pending) return
    this.cancelPending()
    this.onPlay(pending.column, pending.row)
  }

  cancelPending() {
    this.chosen = null
    this.swipe = null
  }

  swipeStart() {
    if (!this.takesSwipes) return
    this.swipe = { dx: 0, dy: 0, outcome: 'none' }
    this.hapticGiven = false
  }

  swipeUpdate(delta: Offset) {
    if (!this.takesSwipes) return
    const dx = (this.swipe?.dx ?? 0) + delta.x
    const dy = (this.swipe?.dy ?? 0) + delta.y
    const outcome = classifySwipe(dx, dy)
    this.swipe = { dx, dy, outcome }
    if (outcome !== 'none' && !this.hapticGiven) {
      this.hapticGiven = true
      this.haptics.play('selection')
    }
  }

  swipeEnd(velocity: Offset) {
    const { swipe } = this
    this.swipe = null
    if (!swipe) return
    const outcome = swipe.outcome === 'none' ? classifySwipe(swipe.dx, swipe.dy, velocity.x, velocity.y) : swipe.outcome
    if (outcome === 'confirm') this.confirmPending()
    if (outcome === 'cancel') this.cancelPending()
  }

  swipeCancel() {
    this.swipe = null
  }
}
