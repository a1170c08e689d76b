import { aimOf, isForSame, quick } from './taps.ts'

/**
 * Enter, held down or pressed twice, counts for what it was pressed on, not for what has come since; held down it clicks
 * once, but for buttons with `data-repeats`. It also switches and chooses, as the Space bar does, which remotes lack. A
 * button that takes no keys while it works has them again afterwards.
 */
export function followKeys(app: GlobalEventHandlers): void {
  let last: (ReturnType<typeof aimOf> & { readonly at: number }) | undefined
  let pressed: HTMLButtonElement
  const working = new MutationObserver(() => {
    const isNowhere = document.activeElement === document.body && document.hasFocus()
    if (!pressed.disabled && isNowhere) pressed.focus({ preventScroll: true })
  })
  const hear = (event: KeyboardEvent) => {
    const { key, repeat, target, timeStamp: at } = event
    // They lead back and on in the browser, not on a board or in a list.
    if (/^Arrow/.test(key) && (event.altKey || event.ctrlKey || event.metaKey)) event.stopPropagation()
    const isEnter = key === 'Enter'
    if (!(target instanceof Element) || !(isEnter || key === ' ')) {
      if (!repeat) last = undefined
      return
    }
    const aim = aimOf(target)
    const isForOther = last && (repeat || at - last.at < quick) && !isForSame(last, aim)
    const isHeld = repeat && target instanceof HTMLButtonElement && !target.hasAttribute('data-repeats')
    if (isEnter && (isForOther || isHeld)) {
      event.preventDefault()
      event.stopImmediatePropagation()
      return
    }
    if (repeat) return
    last = { ...aim, at }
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
