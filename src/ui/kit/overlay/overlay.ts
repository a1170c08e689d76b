import { useHoldBack } from '#ui/navigation.ts'
import { isCovered, usePageElement } from '#ui/page-element.ts'

export interface Closing {
  open: boolean
  onClose: () => void
  /** `false`: a tap beside it does nothing. Going back closes it all the same. */
  dismissible?: boolean
  /** What was asked for is being sent: nothing closes it. */
  busy?: boolean | undefined
}

/**
 * How overlays of the page behave: they open inside its element, going back closes them, and the Escape key that is meant for the page
 * on top leaves those of covered pages alone.
 */
export function usePageOverlay({ open, onClose, dismissible = true, busy = false }: Closing) {
  const page = usePageElement()
  useHoldBack(open, () => {
    if (!busy) onClose()
  })
  return {
    container: page ?? undefined,
    onOpenChange(open: boolean, { reason, event }: { reason: string; event: Event }) {
      if (open || busy || isCovered(page)) return
      const isBeside = reason === 'outside-press'
      if (isBeside && !dismissible) return
      onClose()
      if (isBeside) pressRail(event)
    },
  }
}

/** The tabs beside a page stay within reach: a press on one of them closes what lies over the page, and leads there. */
function pressRail(event: Event) {
  const { clientX, clientY } =
    'changedTouches' in event ? (event as TouchEvent).changedTouches[0]! : (event as MouseEvent)
  const pressed = document.elementsFromPoint(clientX, clientY)
  pressed
    .map((element) => element.closest<HTMLElement>('[data-rail] > nav button'))
    .find(Boolean)
    ?.click()
}
