import { type ReactNode, Suspense, useState } from 'react'
import { DialogView, SheetView } from './overlay-views.ts'

export interface DialogProps {
  open: boolean
  onClose: () => void
  title: ReactNode
  children?: ReactNode
  /** Buttons at the foot, the main one last. */
  actions?: ReactNode
  /** `false`: only its own buttons close it. */
  dismissible?: boolean
  'data-key'?: string
}

/** A question or a short form in the middle of the page. */
export function Dialog(props: DialogProps) {
  return <WhenFirstOpened open={props.open} view={<DialogView {...props} />} />
}

/** Rises from the bottom edge and is swiped away downwards. */
export function Sheet(props: DialogProps) {
  return <WhenFirstOpened open={props.open} view={<SheetView {...props} />} />
}

function WhenFirstOpened({ open, view }: { open: boolean; view: ReactNode }) {
  const [opened, setOpened] = useState(open)
  if (open && !opened) setOpened(true)
  return opened && <Suspense>{view}</Suspense>
}
