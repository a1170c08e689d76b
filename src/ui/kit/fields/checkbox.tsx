import { Check } from 'lucide-react'
import type { ComponentProps } from 'react'

export interface CheckboxProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  checked: boolean
  onCheckedChange: (checked: boolean) => void
}

/** A tick, for what the player agrees to. Its words stand in a label beside it. */
export function Checkbox({ onCheckedChange, ...rest }: CheckboxProps) {
  return (
    <span className="relative grid size-11 flex-none place-items-center">
      <input
        type="checkbox"
        onChange={(event) => onCheckedChange(event.target.checked)}
        className="peer size-6 appearance-none forced-color-adjust-none rounded-[8px] border-[1.5px] border-outline bg-surface transition-colors checked:border-primary checked:bg-primary aria-invalid:border-red"
        {...rest}
      />
      <Check
        aria-hidden
        strokeWidth={3.5}
        className="pointer-events-none absolute size-4 text-on-primary opacity-0 peer-checked:opacity-100"
      />
    </span>
  )
}
