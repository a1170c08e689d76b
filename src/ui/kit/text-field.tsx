import { Eye, EyeOff } from 'lucide-react'
import { type ComponentProps, type ReactNode, useId, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import { IconButton } from './button.tsx'
import { classNames } from './class-names.ts'

export interface TextFieldProps extends Omit<ComponentProps<'input'>, 'onChange'> {
  label: ReactNode
  value: string
  onValueChange: (value: string) => void
  /** What is wrong with the value; stands in the place of the hint. */
  error?: ReactNode
  hint?: ReactNode
  /** A button or mark at the end of the line. */
  end?: ReactNode
}

/** One line of text. A password gets a button that shows it. */
export function TextField({ label, value, onValueChange, error, hint, end, type, className, ...rest }: TextFieldProps) {
  const texts = useTexts()
  const id = useId()
  const [revealed, setRevealed] = useState(false)
  const password = type === 'password'
  return (
    <div className={classNames('flex flex-col gap-1.5', className)}>
      <label htmlFor={id} className="text-sm font-semibold">
        {label}
      </label>
      <div className="text-field" data-wrong={error ? '' : undefined}>
        <input
          id={id}
          type={password && revealed ? 'text' : type}
          value={value}
          onChange={(event) => onValueChange(event.target.value)}
          aria-invalid={error ? true : undefined}
          aria-describedby={error || hint ? `${id}-note` : undefined}
          className="min-h-12 min-w-0 flex-1 bg-transparent px-3.5 text-base outline-none placeholder:text-muted"
          {...rest}
        />
        {password && (
          <IconButton
            label={revealed ? texts.hidePassword : texts.showPassword}
            onClick={() => setRevealed(!revealed)}
            className="text-muted"
          >
            {revealed ? <EyeOff /> : <Eye />}
          </IconButton>
        )}
        {end}
      </div>
      <FieldNote id={`${id}-note`} error={error} hint={hint} />
    </div>
  )
}

export interface TextAreaProps extends Omit<ComponentProps<'textarea'>, 'onChange'> {
  label: ReactNode
  value: string
  onValueChange: (value: string) => void
  error?: ReactNode
  hint?: ReactNode
}

/** Several lines of text; grows with them. */
export function TextArea({ label, value, onValueChange, error, hint, className, ...rest }: TextAreaProps) {
  const id = useId()
  return (
    <div className={classNames('flex flex-col gap-1.5', className)}>
      <label htmlFor={id} className="text-sm font-semibold">
        {label}
      </label>
      <div className="text-field" data-wrong={error ? '' : undefined}>
        <textarea
          id={id}
          value={value}
          onChange={(event) => onValueChange(event.target.value)}
          aria-invalid={error ? true : undefined}
          aria-describedby={error || hint ? `${id}-note` : undefined}
          className="field-sizing-content max-h-60 min-h-24 min-w-0 flex-1 resize-none bg-transparent px-3.5 py-3 text-base outline-none placeholder:text-muted"
          {...rest}
        />
      </div>
      <FieldNote id={`${id}-note`} error={error} hint={hint} />
    </div>
  )
}

function FieldNote({ id, error, hint }: { id: string; error: ReactNode; hint: ReactNode }) {
  if (!error && !hint) return null
  return (
    <p id={id} role={error ? 'alert' : undefined} className={classNames('text-sm', error ? 'text-red' : 'text-muted')}>
      {error || hint}
    </p>
  )
}
