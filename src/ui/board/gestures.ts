import type { BoardPoint } from '#core/go/stone.ts'
import type { Offset } from './geometry.ts'

/** How far a finger may stray and still tap, in CSS pixels. */
const slop = 18
const longPressMs = 500

/** The place of a touch on the board, and in the view as the person sees it. */
export interface Contact {
  readonly point: BoardPoint | null
  readonly position: Offset
}

export interface GestureTargets {
  readonly tap: (contact: Contact) => void
  /** Absent: a long press is a tap. */
  readonly preview?: (point: BoardPoint | null) => void
  readonly swipe?: {
    readonly start?: (position: Offset) => void
    readonly update?: (delta: Offset) => void
    readonly end?: (velocity: Offset) => void
    readonly cancel?: () => void
  }
}

type State = 'idle' | 'pressed' | 'swiping' | 'previewing'

/** Tells taps, long presses and swipes of one finger apart. A second finger ends them all. */
export class BoardGestures {
  private state: State = 'idle'
  private readonly pointers = new Set<number>()
  private start: Offset = { x: 0, y: 0 }
  private trail: { readonly at: number; readonly position: Offset }[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly targets: () => GestureTargets) {}

  /** While this holds, a moving finger must not scroll the page. */
  get holdsFinger(): boolean {
    return this.state === 'previewing' || this.state === 'swiping'
  }

  follows(pointer: number): boolean {
    return this.pointers.has(pointer)
  }

  down(pointer: number, contact: Contact, at: number) {
    this.pointers.add(pointer)
    if (this.pointers.size > 1) {
      this.abandon()
      return
    }
    this.state = 'pressed'
    this.start = contact.position
    this.trail = [{ at, position: contact.position }]
    if (this.targets().preview) {
      this.timer = setTimeout(() => {
        this.state = 'previewing'
        this.targets().preview?.(contact.point)
      }, longPressMs)
    }
  }

  move(pointer: number, contact: Contact, at: number) {
    if (!this.pointers.has(pointer) || this.state === 'idle') return
    const { position } = contact
    if (this.state === 'previewing') {
      this.targets().preview?.(contact.point)
      return
    }
    const { swipe } = this.targets()
    if (this.state === 'pressed') {
      if (Math.hypot(position.x - this.start.x, position.y - this.start.y) <= slop) return
      clearTimeout(this.timer)
      this.state = swipe ? 'swiping' : 'idle'
      swipe?.start?.(this.start)
    }
    const last = this.trail.at(-1)!.position
    this.trail.push({ at, position })
    if (this.state === 'swiping') swipe?.update?.({ x: position.x - last.x, y: position.y - last.y })
  }

  up(pointer: number, contact: Contact, at: number) {
    if (!this.pointers.delete(pointer)) return
    const { state } = this
    this.rest()
    if (state === 'pressed') this.targets().tap(contact)
    if (state === 'previewing') this.targets().preview?.(null)
    if (state === 'swiping') this.targets().swipe?.end?.(this.velocity(at))
  }

  /** The browser took the finger away, to scroll for example. */
  cancel(pointer: number) {
    if (this.pointers.delete(pointer)) this.abandon()
  }

  dispose() {
    clearTimeout(this.timer)
  }

  private abandon() {
    const { state } = this
    this.rest()
    if (state === 'previewing') this.targets().preview?.(null)
    if (state === 'swiping') this.targets().swipe?.cancel?.()
  }

  private rest() {
    clearTimeout(this.timer)
    this.state = 'idle'
  }

  /** Over the last tenth of a second, in pixels per second. */
  private velocity(now: number): Offset {
    const recent = this.trail.filter(({ at }) => now - at <= 100)
    const [first, last] = [recent[0], recent.at(-1)]
    if (!first || !last || last.at === first.at) return { x: 0, y: 0 }
    const seconds = (last.at - first.at) / 1000
    return { x: (last.position.x - first.position.x) / seconds, y: (last.position.y - first.position.y) / seconds }
  }
}
