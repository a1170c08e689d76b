import { type ReactNode, useState } from 'react'
import { ListRow, type RowContent } from '../list.tsx'
import { Sheet } from '../overlay/dialog.tsx'
import { type ChoiceProps, RadioRows } from './choice.tsx'

/** A row that shows what is chosen and opens a sheet with the choices. */
export function SelectRow<T extends string | number | boolean>({
  icon,
  title,
  subtitle,
  choices,
  value,
  onValueChange,
  disabled,
  shown,
  'data-key': dataKey,
}: Omit<RowContent, 'value' | 'end' | 'title'> &
  Omit<ChoiceProps<T>, 'label' | 'className'> & {
    title: string
    disabled?: boolean
    /** In the place of the chosen label. */
    shown?: ReactNode
  }) {
  const [open, setOpen] = useState(false)
  const chosen = choices.find((choice) => choice.value === value)
  return (
    <>
      <ListRow
        icon={icon}
        title={title}
        subtitle={subtitle}
        value={shown ?? chosen?.label}
        disabled={disabled}
        data-key={dataKey}
        onClick={() => setOpen(true)}
      />
      <Sheet open={open} onClose={() => setOpen(false)} title={title}>
        <RadioRows
          label={title}
          choices={choices}
          value={value}
          onKeep={() => setOpen(false)}
          onValueChange={(next) => {
            onValueChange(next)
            setOpen(false)
          }}
        />
      </Sheet>
    </>
  )
}
