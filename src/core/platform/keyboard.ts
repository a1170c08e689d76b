/** Less than this is a browser's own bar that comes and goes. */
const smallestKeyboard = 100

/**
 * iPhones lay their keyboard over the page instead of making it smaller. What it covers is told to the styles as
 * `--keyboard`, and the field that is typed in comes into sight.
 */
export function followKeyboard(): void {
  const view = window.visualViewport
  if (!view) return
  view.addEventListener('resize', () => {
    // Whoever looks closer sees less of the page as well.
    const covered = view.scale > 1 ? 0 : Math.round(window.innerHeight - view.height)
    const { style } = document.documentElement
    const height = `${covered < smallestKeyboard ? 0 : covered}px`
    if (height === (style.getPropertyValue('--keyboard') || '0px')) return
    style.setProperty('--keyboard', height)
    requestAnimationFrame(() => {
      // The browser has pushed the whole page up for its own part.
      window.scrollTo(0, 0)
      document.activeElement?.scrollIntoView({ block: 'nearest' })
    })
  })
}
