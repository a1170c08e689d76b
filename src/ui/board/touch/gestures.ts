import type { BoardPoint } from '#core/go/stone.ts'
import type { BoardTouch } from '../props.ts'
import type { Offset } from '../shape/geometry.ts'

/** How far a finger may stray and still tap, in CSS pixels. */
const slop = 18
/** The same where sliding on chooses another point. */
const slideSlop = 8
const longPressMs = 500

export interface Contact extends BoardTouch {
  /** The place on the flat board, counted in lines. */
  readonly place: Offset
}

export interface GestureTargets {
  readonly tap: (contact: Contact) => void
  /** Follows the finger; null when it has left. */
  readonly touch?: (contact: Contact | null) => void
  /** Where a finger that slid on has left. */
  readonly slide?: (contact: Contact) => void
  /** Absent: a long press is a tap. */
  readonly preview?: (point: BoardPoint | null) => void
  readonly swipe?: {
    readonly start?: (position: Offset) => void
    readonly update?: (delta: Offset) => void
    readonly end?: (velocity: Offset) => void
    readonly cancel?: () => void
  }
}

type State = 'idle' | 'pressed' | 'sliding' | 'swiping' | 'previewing'

/** Tells taps, slides, long presses and swipes of one finger apart. A second finger ends them all. */
export class BoardGestures {
  private state: State = 'idle'
  private readonly pointers = new Set<number>()
  private start: Contact = { point: null, position: { x: 0, y: 0 }, place: { x: 0, y: 0 } }
  private trail: { readonly at: number; readonly position: Offset }[] = []
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly targets: () => GestureTargets) {}

  /** While this holds, a moving finger must not scroll the page. */
  get holdsFinger(): boolean {
    return this.state !== 'idle' && this.state !== 'pressed'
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
    this.start = contact
    this.trail = [{ at, position: contact.position }]
    this.targets().touch?.(contact)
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
    this.targets().touch?.(contact)
    if (this.state === 'previewing') {
      this.targets().preview?.(contact.point)
      return
    }
    const { swipe, slide } = this.targets()
    if (this.state === 'pressed') {
      if (distance(position, this.start.position) <= (slide ? slideSlop : slop)) return
      clearTimeout(this.timer)
      this.state = slide ? 'sliding' : swipe ? 'swiping' : 'idle'
      if (this.state === 'swiping') swipe?.start?.(this.start.position)
    }
    const last = this.trail.at(-1)!.position
    this.trail.push({ at, position })
    if (this.state === 'swiping') swipe?.update?.({ x: position.x - last.x, y: position.y - last.y })
  }

  up(pointer: number, contact: Contact, at: number) {
    if (!this.pointers.delete(pointer)) return
    const { state } = this
    this.rest()
    // Lines lie close on a phone: a finger that rolls on to the next one means the one that it pressed.
    if (state === 'pressed') this.targets().tap(distance(contact.place, this.start.place) > 0.5 ? this.start : contact)
    if (state === 'sliding') this.targets().slide?.(contact)
    if (state === 'previewing') this.targets().preview?.(null)
    if (state === 'swiping') this.targets().swipe?.end?.(this.velocity(at))
  }

  /** The browser took the finger away, to scroll for example. */
  cancel(pointer: number) {
    if (this.pointers.delete(pointer)) this.abandon()
  }

  dispose() {
    this.rest()
  }

  private abandon() {
    const { state } = this
    this.rest()
    if (state === 'previewing') this.targets().preview?.(null)
    if (state === 'swiping') this.targets().swipe?.cancel?.()
  }

  private rest() {
    clearTimeout(this.timer)
    if (this.state !== 'idle') this.targets().touch?.(null)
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

function distance(a: Offset, b: Offset): number {
  return Math.hypot(a.x - b.x, a.y - b.y)
}
