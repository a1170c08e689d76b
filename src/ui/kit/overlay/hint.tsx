import { Info } from 'lucide-react'
import { type RefObject, useRef, useState } from 'react'
import { IconButton } from '../button.tsx'
import { classNames } from '../class-names.ts'
import { LateView } from './late-view.tsx'
import { hintView } from './overlay-views.ts'

export interface HintViewProps {
  open: boolean
  onClose: () => void
  anchor: RefObject<HTMLElement | null>
  hint: string
}

/** A small "i" that says more when it is tapped. */
export function HintButton({
  hint,
  className,
  'data-key': dataKey,
}: {
  hint: string
  className?: string
  'data-key'?: string
}) {
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState<boolean>()
  return (
    <>
      <IconButton
        ref={anchor}
        label={hint}
        aria-expanded={open ?? false}
        data-key={dataKey}
        className={classNames('text-muted [&>svg]:size-4', className)}
        onClick={() => setOpen(!open)}
      >
        <Info />
      </IconButton>
      {open !== undefined && <LateView code={hintView} props={{ open, onClose: () => setOpen(false), anchor, hint }} />}
    </>
  )
}
