import type { ComponentProps } from 'react'
import { classNames } from '../class-names.ts'

export interface SliderProps extends Omit<ComponentProps<'input'>, 'onChange' | 'value'> {
  label: string
  min: number
  max: number
  value: number
  onValueChange: (value: number) => void
}

/** A stone on a line. */
export function Slider({ label, min, max, value, onValueChange, className, ...rest }: SliderProps) {
  return (
    <input
      type="range"
      aria-label={label}
      min={min}
      max={max}
      value={value}
      onChange={(event) => onValueChange(event.target.valueAsNumber)}
      className={classNames('slider', className)}
      style={{ '--share': `${((value - min) / (max - min || 1)) * 100}%` } as React.CSSProperties}
      {...rest}
    />
  )
}
