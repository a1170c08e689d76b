import { useCallback } from 'react'

/** In milliseconds and pixels: two taps so close to each other may have been meant as one. */
export const quick = 400
const near = 24
/** In milliseconds: what comes so soon after a tap on a button was asked for by it. */
const soon = 1000

const buttons = 'a, button, input, label, [role="menuitem"], [role="slider"]'

type Aim = ReturnType<typeof aimOf>
type Tap = ReturnType<typeof tapOf>

/** The last one that counted. */
let last: Tap | undefined

/** What a tap or a key on an element is for. */
export function aimOf(touched: Element) {
  const pressed = touched.closest(buttons)
  // A tap on a label clicks twice: there, and on its input.
  const button = (pressed instanceof HTMLInputElement && pressed.labels?.[0]) || pressed
  // On one board problems come and go; a tap beside a dialog closes it.
  const board = touched.closest('[role="application"]')?.closest('[data-key]')
  const taker = button ?? board ?? (touched.matches('[role="presentation"]') ? touched : undefined)
  const told = (name: string) => button?.getAttribute(name)
  // Numbers may count up.
  const words = (told('aria-label') ?? button?.textContent)?.replace(/\d+/g, '')
  const subject = touched.closest('[data-step]')?.getAttribute('data-step')
  const state = [words, told('aria-expanded'), told('aria-pressed'), subject].join()
  return { taker, state, isOnButton: button !== null }
}

function tapOf({ target, clientX: x, clientY: y, timeStamp: at }: MouseEvent) {
  return { x, y, at, asks: false, ...aimOf(target as Element) }
}

const isSecondOf = (a: Tap, b: Tap) => b.at - a.at < quick && Math.hypot(b.x - a.x, b.y - a.y) < near
export const isForSame = (a: Aim, b: Aim) => !a.taker || (a.taker === b.taker && a.state === b.state)
const isForOther = (a: Aim, b: Aim) => a.isOnButton && b.isOnButton && a.taker !== b.taker && a.state !== b.state

/**
 * Of two quick taps in one place the second counts only for what took the first, and only while that says the same and
 * is about the same, which `data-step` tells. All other taps count at once, unless another button has come under the
 * finger.
 */
export function followTaps(app: GlobalEventHandlers): void {
  let isSecond = false
  let isDropped = false
  let finger: number | undefined
  /** Where the finger went down. Some clicks come without one. */
  let pressed: Tap | undefined
  const hear = (event: MouseEvent) => {
    const { pointerId } = event as PointerEvent
    // Keys click, too.
    if (event.type === 'click' && !event.detail) return
    // What another finger has held hears that it is let go.
    if (event.type === 'pointerup' && pointerId !== finger) return
    if (event.type === 'pointerdown') {
      finger = pointerId
      const tap = tapOf(event)
      isSecond = last !== undefined && isSecondOf(last, tap)
      isDropped = (isSecond && !isForSame(last!, tap)) || (event.target as Element).closest('[data-resting]') !== null
      if (!isDropped) last = tap
      pressed = tap
    }
    // Something else may have come since the finger went down.
    if (event.type === 'click' && pressed) {
      const tap = tapOf(event)
      isDropped ||= isSecond ? !isForSame(pressed, tap) : isForOther(pressed, tap)
      pressed = undefined
    }
    if (!isDropped) {
      // A finger that only lies on a button has asked for nothing yet.
      if (event.type === 'click' && last) last.asks = last.isOnButton
      return
    }
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click'] as const)
    app.addEventListener(type, hear, true)
  // It has become a scroll.
  app.addEventListener('pointercancel', () => {
    last = undefined
    pressed = undefined
  })
}

/**
 * The `ref` of a place where something comes, or changes with `what`. When no tap has asked for it, it takes none for a
 * moment: they were meant for what stood there.
 */
export function useRest(what?: unknown) {
  // biome-ignore lint/correctness/useExhaustiveDependencies: it is about the change alone.
  return useCallback(
    (place: HTMLElement | null) => {
      if (!place) return
      const asking = last?.asks && performance.now() < last.at + soon && last
      // A tap asks for one thing.
      if (asking) return queueMicrotask(() => Object.assign(asking, { asks: false }))
      place.dataset.resting = ''
      setTimeout(() => delete place.dataset.resting, quick)
    },
    [what],
  )
}
