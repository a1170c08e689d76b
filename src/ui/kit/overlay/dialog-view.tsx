import { Dialog as Base } from '@base-ui/react/dialog'
import { Phrase } from '../phrase.tsx'
import { useRest } from '../taps.ts'
import type { DialogProps } from './dialog.tsx'
import { usePageOverlay } from './overlay.ts'

export default function DialogView(props: DialogProps) {
  const { open, title, label, children, actions, 'data-key': dataKey, ...closing } = props
  const { container, onOpenChange } = usePageOverlay({ open, ...closing })
  return (
    <Base.Root open={open} onOpenChange={onOpenChange}>
      <Base.Portal container={container}>
        {/* Also over another dialog, or the two would look like one. */}
        <Base.Backdrop forceRender className="overlay-shade" />
        <Base.Viewport
          ref={useRest()}
          className="fixed inset-[0_0_var(--keyboard,0)] z-40 grid grid-cols-[minmax(0,1fr)] place-items-center overflow-y-auto p-6"
        >
          <Base.Popup
            data-key={dataKey}
            className="dialog raised"
            {...(label && { 'aria-label': label, 'aria-labelledby': undefined })}
          >
            <Base.Title className="font-display text-xl font-semibold text-balance">
              <Phrase>{title}</Phrase>
            </Base.Title>
            {children &&
              (actions ? (
                // Whoever is asked something hears what about, not only the button that has the keys.
                <Base.Description render={<div />} className="text-muted">
                  {children}
                </Base.Description>
              ) : (
                <div className="text-muted">{children}</div>
              ))}
            {actions && <div className="dialog-actions">{actions}</div>}
          </Base.Popup>
        </Base.Viewport>
      </Base.Portal>
    </Base.Root>
  )
}
