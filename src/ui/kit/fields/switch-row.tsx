import { type ComponentProps, useId } from 'react'
import { RowBody, type RowContent } from '../list.tsx'

export interface SwitchProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value' | 'title'> {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

/** On or off: a stone that slides in its groove. */
export function Switch({ onCheckedChange, ...rest }: SwitchProps) {
  return (
    <input
      type="checkbox"
      role="switch"
      aria-checked={rest.checked}
      className="switch"
      onChange={(event) => onCheckedChange(event.target.checked)}
      {...rest}
    />
  )
}

/** A row that is tapped anywhere to turn something on or off. */
export function SwitchRow({ icon, title, subtitle, ...rest }: Omit<RowContent, 'value' | 'end'> & SwitchProps) {
  const id = useId()
  return (
    <label
      htmlFor={id}
      className="list-row has-disabled:opacity-45 has-disabled:transition-opacity has-disabled:delay-800"
    >
      <RowBody icon={icon} title={title} subtitle={subtitle} />
      <Switch id={id} {...rest} />
    </label>
  )
}
