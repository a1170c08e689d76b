const duration = 420

/** Scrolls there by itself, unless a finger or a wheel takes over. */
export function glideTo(element: HTMLElement, top: number): void {
  const from = element.scrollTop
  const start = performance.now()
  let isHeld = false
  const hold = () => {
    isHeld = true
  }
  element.addEventListener('pointerdown', hold, { once: true })
  element.addEventListener('wheel', hold, { once: true, passive: true })
  requestAnimationFrame(function next(now) {
    const time = Math.min(Math.max(0, now - start) / duration, 1)
    if (isHeld) return
    element.scrollTop = from + (top - from) * (1 - (1 - time) ** 3)
    if (time < 1) requestAnimationFrame(next)
  })
}
