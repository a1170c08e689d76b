import { usePageElement } from '#ui/page-element.ts'

/**
 * How overlays of the page behave: they open inside its element, and the Escape key that is meant for the page
 * on top leaves those of covered pages alone.
 */
export function usePageOverlay({ onClose, dismissible = true }: { onClose: () => void; dismissible?: boolean }) {
  const page = usePageElement()
  return {
    container: page ?? undefined,
    onOpenChange(open: boolean, { reason }: { reason: string }) {
      if (open || page?.inert) return
      const asked = reason === 'close-press' || reason === 'imperative-action'
      if (dismissible || asked) onClose()
    },
  }
}
