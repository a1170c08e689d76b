import { EllipsisVertical } from 'lucide-react'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import { IconButton } from '../button.tsx'
import { LateView } from './late-view.tsx'
import { menuView } from './overlay-views.ts'

export interface MenuItem {
  readonly label: ReactNode
  readonly icon?: ReactNode
  /** Without this it is a heading. */
  readonly onSelect?: () => void
  readonly danger?: boolean
  readonly disabled?: boolean
  readonly key?: string
}

export interface MenuViewProps {
  open: boolean
  onClose: () => void
  anchor: RefObject<HTMLElement | null>
  items: readonly MenuItem[]
}

/** An icon button with more to do behind it. */
export function MenuButton({
  items,
  label,
  icon = <EllipsisVertical />,
  onOpen,
  'data-key': dataKey,
}: {
  items: readonly MenuItem[]
  label?: string
  icon?: ReactNode
  onOpen?: () => void
  'data-key'?: string
}) {
  const texts = useTexts()
  const anchor = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState<boolean>()
  return (
    <>
      <IconButton
        ref={anchor}
        label={label ?? texts.more}
        aria-haspopup="menu"
        aria-expanded={open ?? false}
        data-key={dataKey}
        onClick={() => {
          if (!open) onOpen?.()
          setOpen(!open)
        }}
      >
        {icon}
      </IconButton>
      {open !== undefined && (
        <LateView code={menuView} props={{ open, onClose: () => setOpen(false), anchor, items }} />
      )}
    </>
  )
}
