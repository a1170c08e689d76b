import { X } from 'lucide-react'
import { observer } from 'mobx-react-lite'
import { useLayoutEffect, useRef } from 'react'
import { useService } from '#ui/services.ts'
import { useSay, useTexts } from '#ui/texts.ts'
import { snackBarsProvider } from './snack-bars.ts'

/** The tabs, and what one plays, steps or answers with: messages stand above them. */
const feet = '.main-tabs-bar, .action-bar-docked, .tool-row, .dialog-actions, [data-tools]'

/** Lifts a message above the feet of the page as it is now. */
function lift(host: HTMLElement) {
  const edge = host.getBoundingClientRect().bottom
  const bar = host.firstElementChild!.getBoundingClientRect()
  const isInSight = (foot: Element) =>
    foot.getClientRects().length > 0 &&
    getComputedStyle(foot).visibility === 'visible' &&
    !foot.closest('[inert], [data-leaving]')
  let level = edge
  const boxes = [...document.querySelectorAll(feet)].filter(isInSight).map((foot) => foot.getBoundingClientRect())
  for (const { left, right, top, bottom } of boxes.sort((a, b) => b.bottom - a.bottom)) {
    const isInTheWay = top < level && bottom > level - bar.height - 8 && left < bar.right && right > bar.left
    if (isInTheWay) level = top
  }
  host.style.setProperty('--foot', `${edge - level}px`)
}

/** Shows the app's short messages; stands once, after everything else. */
export const SnackBarHost = observer(function SnackBarHost() {
  const texts = useTexts()
  const say = useSay()
  const snackBars = useService(snackBarsProvider)
  const { current } = snackBars
  const text = current && say(current.what)
  const host = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const element = host.current
    if (text === undefined || !element) return
    lift(element)
    // Many messages are told by a page that is just leaving.
    const timer = setInterval(lift, 200, element)
    return () => clearInterval(timer)
  }, [text])
  return (
    // A status is polite anyway, but only what says so stays within reach of a screen reader while a dialog is open.
    <div ref={host} role="status" aria-live="polite" className="snack-bar-host">
      {current && (
        <div key={text} data-key="snack_bar" className="snack-bar">
          <p className="min-w-min max-w-full flex-1 py-3 whitespace-pre-line">{text}</p>
          {current.run && (
            <button
              type="button"
              onClick={() => {
                snackBars.dismiss()
                current.run?.()
              }}
            >
              {say(current.label)}
            </button>
          )}
          {current.decline && (
            <button type="button" aria-label={texts.decline} onClick={current.decline}>
              <X className="size-5" />
            </button>
          )}
        </div>
      )}
    </div>
  )
})
