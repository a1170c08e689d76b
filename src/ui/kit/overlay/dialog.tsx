import { type ReactNode, useState } from 'react'
import { type LateCode, LateView } from './late-view.tsx'
import type { Closing } from './overlay.ts'
import { dialogView, sheetView } from './overlay-views.ts'

export interface DialogProps extends Closing {
  title: ReactNode
  /** What a screen reader says when it opens, if that is more than the title. */
  label?: string | undefined
  children?: ReactNode
  /** Buttons at the foot, the main one last. */
  actions?: ReactNode
  'data-key'?: string
}

export interface SheetProps extends DialogProps {
  /** It opens at nine tenths of the screen, whatever it holds, and a finger draws it higher or lower. */
  resizes?: boolean
}

/** A question or a short form in the middle of the page. */
export function Dialog(props: DialogProps) {
  return <WhenFirstOpened code={dialogView} props={props} />
}

/** Rises from the bottom edge and is swiped away downwards. */
export function Sheet(props: SheetProps) {
  return <WhenFirstOpened code={sheetView} props={props} />
}

function WhenFirstOpened<P extends DialogProps>(late: { code: LateCode<P>; props: P }) {
  const { open } = late.props
  const [opened, setOpened] = useState(open)
  if (open && !opened) setOpened(true)
  return opened && <LateView {...late} />
}
