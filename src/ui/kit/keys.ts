import { aimOf, isForSame, quick } from './taps.ts'

/**
 * Enter, held down or pressed twice, counts for what it was pressed on while that says the same, not for what has come
 * since. It also switches and chooses, as the Space bar does, which remotes lack. A button that takes no keys while it
 * works has them again afterwards.
 */
export function followKeys(app: GlobalEventHandlers): void {
  let last: (ReturnType<typeof aimOf> & { readonly at: number }) | undefined
  let pressed: HTMLButtonElement
  /** The button that Enter was pressed on has done its work: still held, Enter doesn't begin it anew. */
  let isDone = false
  const working = new MutationObserver(() => {
    const isNowhere = document.activeElement === document.body && document.hasFocus()
    isDone = true
    if (!pressed.disabled && isNowhere) pressed.focus({ preventScroll: true })
  })
  const hear = (event: KeyboardEvent) => {
    const { key, repeat, target, timeStamp: at } = event
    const isEnter = key === 'Enter'
    if (!(target instanceof Element) || !(isEnter || key === ' ')) {
      if (!repeat) last = undefined
      return
    }
    const aim = aimOf(target)
    const isOther = last !== undefined && !isForSame(last, aim)
    if (isEnter && (repeat ? isDone || isOther : isOther && at - last!.at < quick)) {
      event.preventDefault()
      event.stopImmediatePropagation()
      return
    }
    if (repeat) return
    last = { ...aim, at }
    isDone = false
    if (target instanceof HTMLButtonElement) {
      working.disconnect()
      pressed = target
      working.observe(pressed, { attributeFilter: ['disabled'] })
    }
    // In a form Enter sends it.
    const isChoice = target instanceof HTMLInputElement && /^(radio|checkbox)$/.test(target.type) && !target.form
    if (isEnter && isChoice) target.click()
  }
  app.addEventListener('keydown', hear, true)
  app.addEventListener('pointerdown', () => working.disconnect(), true)
}
