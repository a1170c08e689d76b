import { Popover } from '@base-ui/react/popover'
import type { HintViewProps } from './hint.tsx'
import { usePageOverlay } from './overlay.ts'

export default function HintView({ open, onClose, anchor, hint }: HintViewProps) {
  const { container, onOpenChange } = usePageOverlay({ open, onClose })
  return (
    <Popover.Root open={open} onOpenChange={onOpenChange}>
      <Popover.Portal container={container}>
        <Popover.Positioner anchor={anchor} side="bottom" collisionPadding={12} className="z-40">
          <Popover.Popup className="hint">{hint}</Popover.Popup>
        </Popover.Positioner>
      </Popover.Portal>
    </Popover.Root>
  )
}
