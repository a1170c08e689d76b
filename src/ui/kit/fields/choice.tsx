import { type ReactNode, useId } from 'react'
import { classNames } from '../class-names.ts'

export interface Choice<T> {
  readonly value: T
  readonly label: ReactNode
  readonly icon?: ReactNode
  readonly subtitle?: ReactNode
  readonly disabled?: boolean
  /** How people and tests find it. */
  readonly key?: string
}

export interface ChoiceProps<T> {
  /** Read out before the choices. */
  label: string
  choices: readonly Choice<T>[]
  value: T | undefined
  onValueChange: (value: T) => void
  /** The chosen one was tapped again. */
  onKeep?: () => void
  className?: string
  'data-key'?: string
}

/** One of two to four, side by side. */
export function SegmentedControl<T extends string | number | boolean>({ className, ...rest }: ChoiceProps<T>) {
  return <Radios {...rest} className={classNames('segments', className)} choiceClassName="segment" />
}

/** One of many, wrapping over lines. */
export function ChoiceChips<T extends string | number | boolean>({ className, ...rest }: ChoiceProps<T>) {
  return <Radios {...rest} className={classNames('flex flex-wrap gap-2', className)} choiceClassName="choice-chip" />
}

/** One of a list; the chosen one carries a stone. */
export function RadioRows<T extends string | number | boolean>({ className, ...rest }: ChoiceProps<T>) {
  return (
    <Radios
      {...rest}
      className={classNames('flex flex-col divide-y divide-line', className)}
      choiceClassName="list-row"
      marked
    />
  )
}

function Radios<T extends string | number | boolean>({
  label,
  choices,
  value,
  onValueChange,
  onKeep,
  className,
  choiceClassName,
  marked = false,
  'data-key': dataKey,
}: ChoiceProps<T> & { choiceClassName: string; marked?: boolean }) {
  const name = useId()
  return (
    <div role="radiogroup" aria-label={label} className={className} data-key={dataKey}>
      {choices.map((choice) => (
        <label key={`${choice.value}`} data-key={choice.key} className={choiceClassName}>
          <input
            type="radio"
            name={name}
            className={marked ? 'order-last radio' : 'peer sr-only'}
            checked={choice.value === value}
            disabled={choice.disabled}
            onClick={choice.value === value ? onKeep : undefined}
            onChange={() => onValueChange(choice.value)}
          />
          {choice.icon}
          <span className={marked ? 'min-w-0 flex-1' : undefined}>
            {choice.label}
            {choice.subtitle && <span className="block text-sm text-muted">{choice.subtitle}</span>}
          </span>
        </label>
      ))}
    </div>
  )
}

/** Any number of many. */
export function FilterChips<T extends string | number>({
  label,
  choices,
  values,
  onValuesChange,
  className,
}: {
  label: string
  choices: readonly Choice<T>[]
  values: readonly T[]
  onValuesChange: (values: T[]) => void
  className?: string
}) {
  return (
    <fieldset aria-label={label} className={classNames('flex flex-wrap gap-2', className)}>
      {choices.map((choice) => (
        <label key={choice.value} className="choice-chip">
          <input
            type="checkbox"
            className="sr-only"
            checked={values.includes(choice.value)}
            disabled={choice.disabled}
            onChange={(event) =>
              onValuesChange(
                event.target.checked ? [...values, choice.value] : values.filter((value) => value !== choice.value),
              )
            }
          />
          {choice.icon}
          <span>{choice.label}</span>
        </label>
      ))}
    </fieldset>
  )
}
