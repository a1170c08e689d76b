import type { ComponentProps, ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { StonesTurning } from './stones.tsx'

export type ButtonKind = 'primary' | 'secondary' | 'soft' | 'quiet' | 'danger'
export type ButtonSize = 'small' | 'medium' | 'large'

export interface ButtonProps extends ComponentProps<'button'> {
  kind?: ButtonKind
  size?: ButtonSize
  icon?: ReactNode
  /** Shows that its work is running and takes no taps. */
  busy?: boolean
  /** As wide as its place. */
  wide?: boolean
}

export function Button({
  kind = 'primary',
  size = 'medium',
  icon,
  busy = false,
  wide = false,
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  return (
    <button
      type="button"
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classNames(
        'button',
        kind === 'quiet' ? 'quiet' : 'raised sinks',
        `button-${kind}`,
        size !== 'medium' && `button-${size}`,
        wide && 'button-wide',
        className,
      )}
      {...rest}
    >
      {busy ? <StonesTurning className="text-[1.5em]" /> : icon}
      {children}
    </button>
  )
}

export interface IconButtonProps extends ComponentProps<'button'> {
  /** Said by screen readers and shown under a resting pointer. */
  label: string
  kind?: 'plain' | 'raised'
}

export function IconButton({ label, kind = 'plain', className, ...rest }: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      className={classNames('icon-button', kind === 'raised' ? 'raised sinks' : 'quiet', className)}
      {...rest}
    />
  )
}
