import { Drawer } from '@base-ui/react/drawer'
import { Phrase } from '../phrase.tsx'
import { useRest } from '../taps.ts'
import type { SheetProps } from './dialog.tsx'
import { usePageOverlay } from './overlay.ts'

const heights = { snapPoints: [0.35, 0.9, 1], defaultSnapPoint: 0.9 }

export default function SheetView({
  open,
  title,
  children,
  actions,
  resizes,
  'data-key': dataKey,
  ...closing
}: SheetProps) {
  const { container, onOpenChange } = usePageOverlay({ open, ...closing })
  return (
    <Drawer.Root open={open} onOpenChange={onOpenChange} {...(resizes && heights)}>
      <Drawer.Portal container={container}>
        <Drawer.Backdrop forceRender data-resizes={resizes || undefined} className="overlay-shade" />
        <Drawer.Viewport
          ref={useRest()}
          className="fixed inset-[0_0_var(--keyboard,0)] z-40 flex items-end justify-center"
        >
          <Drawer.Popup data-key={dataKey} data-resizes={resizes || undefined} className="sheet">
            <div aria-hidden className="mx-auto h-1.5 w-11 flex-none rounded-full bg-surface-high" />
            <Drawer.Title className="px-4 font-display text-xl font-semibold text-balance">
              <Phrase>{title}</Phrase>
            </Drawer.Title>
            <Drawer.Content className="min-h-0 flex-1 overflow-y-auto overscroll-contain last:pb-6">
              {children}
            </Drawer.Content>
            {actions && <div className="dialog-actions px-4 pb-5">{actions}</div>}
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
  )
}
