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
    onOpenChange(open: boolean, { reason }: { reason: string }) {
      if (open || isCovered(page)) return
      const asked = reason === 'close-press' || reason === 'imperative-action'
      if (dismissible || asked) onClose()
    },
  }
}
