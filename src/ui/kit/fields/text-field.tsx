import { Eye, EyeOff } from 'lucide-react'
import { type ComponentProps, type ReactNode, useId, useState } from 'react'
import { useTexts } from '#ui/texts.ts'
import { IconButton } from '../button.tsx'
import { classNames } from '../class-names.ts'

interface FieldProps {
  label: ReactNode
  /** What is wrong with the value; stands in the place of the hint. */
  error?: ReactNode
  hint?: ReactNode
  className?: string
}

interface Editing {
  value: string
  onValueChange: (value: string) => void
}

export interface TextFieldProps extends FieldProps, Editing, Omit<ComponentProps<'input'>, 'onChange' | keyof Editing> {
  /** A button or mark at the end of the line. */
  end?: ReactNode
}

/** One line of text. A password gets a button that shows it. */
export function TextField({ label, error, hint, className, end, type, onValueChange, ...rest }: TextFieldProps) {
  const texts = useTexts()
  const id = useId()
  const [revealed, setRevealed] = useState(false)
  const password = type === 'password'
  return (
    <Field id={id} label={label} error={error} hint={hint} className={className}>
      <input
        {...describedBy(id, { error, hint })}
        type={password && revealed ? 'text' : type}
        onChange={(event) => onValueChange(event.target.value)}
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
    </Field>
  )
}

export interface TextAreaProps
  extends FieldProps,
    Editing,
    Omit<ComponentProps<'textarea'>, 'onChange' | keyof Editing> {}

/** Several lines of text; grows with them. */
export function TextArea({ label, error, hint, className, onValueChange, ...rest }: TextAreaProps) {
  const id = useId()
  return (
    <Field id={id} label={label} error={error} hint={hint} className={className}>
      <textarea
        {...describedBy(id, { error, hint })}
        onChange={(event) => onValueChange(event.target.value)}
        className="field-sizing-content max-h-60 min-h-24 min-w-0 flex-1 resize-none bg-transparent px-3.5 py-3 text-base outline-none placeholder:text-muted"
        {...rest}
      />
    </Field>
  )
}

/** Lets screen readers say what stands around the place to write. */
function describedBy(id: string, { error, hint }: Pick<FieldProps, 'error' | 'hint'>) {
  return {
    id,
    'aria-invalid': error ? true : undefined,
    'aria-describedby': error || hint ? `${id}-note` : undefined,
  }
}

/** A place to write: its name above, what to know or what is wrong below. */
function Field({ id, label, error, hint, className, children }: FieldProps & { id: string; children: ReactNode }) {
  return (
    <div className={classNames('flex flex-col gap-1.5', className)}>
      <label htmlFor={id} className="text-sm font-semibold">
        {label}
      </label>
      <div className="text-field" data-wrong={error ? '' : undefined}>
        {children}
      </div>
      {(error || hint) && (
        <p
          id={`${id}-note`}
          role={error ? 'alert' : undefined}
          className={classNames('text-sm', error ? 'text-red' : 'text-muted')}
        >
          {error || hint}
        </p>
      )}
    </div>
  )
}
