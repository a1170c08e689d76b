/** In milliseconds, as long as the class `settling` keeps taps from what has just come. */
export const settling = 400
/** In pixels: no finger comes down twice on the same point. */
const spread = 24

const presses = ['pointerdown', 'pointerup', 'click'] as const

/**
 * To be called while something lies over a page; what it returns, when that goes. The page takes the next tap at once then,
 * but for the second of two quick ones in the same place: that was still meant for what is gone.
 */
export function followTaps(): () => void {
  let last: { readonly x: number; readonly y: number; readonly at: number } | undefined
  const note = ({ clientX: x, clientY: y }: MouseEvent) => {
    last = { x, y, at: performance.now() }
  }
  addEventListener('pointerdown', note, true)
  return () => {
    removeEventListener('pointerdown', note, true)
    if (!last || performance.now() > last.at + settling) return
    const { x, y } = last
    const drop = (event: MouseEvent) => {
      if (Math.hypot(event.clientX - x, event.clientY - y) > spread) return
      event.stopImmediatePropagation()
      event.preventDefault()
    }
    for (const press of presses) addEventListener(press, drop, true)
    setTimeout(() => {
      for (const press of presses) removeEventListener(press, drop, true)
    }, settling)
  }
}
