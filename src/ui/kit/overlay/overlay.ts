import { useHoldBack } from '#ui/navigation.ts'
import { isCovered, usePageElement } from '#ui/page-element.ts'

/**
 * How overlays of the page behave: they open inside its element, going back closes them, and the Escape key that is meant for the page
 * on top leaves those of covered pages alone.
 */
export function usePageOverlay({
  open,
  onClose,
  dismissible = true,
}: {
  open: boolean
  onClose: () => void
  dismissible?: boolean
}) {
  const page = usePageElement()
  useHoldBack(open, () => {
    if (dismissible) onClose()
  })
  return {
    container: page ?? undefined,
    onOpenChange(open: boolean, { reason, event }: { reason: string; event: Event }) {
      if (open || isCovered(page)) return
      const asked = reason === 'close-press' || reason === 'imperative-action'
      if (!dismissible && !asked) return
      onClose()
      if (reason === 'outside-press') pressRail(event)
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
