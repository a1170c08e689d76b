import type { ComponentProps, ReactNode } from 'react'
import { classNames } from './class-names.ts'
import { StonesTurning } from './stones.tsx'

export type ButtonKind = 'primary' | 'secondary' | 'soft' | 'quiet' | 'danger'
export type ButtonSize = 'small' | 'medium' | 'large'

const kinds: Record<ButtonKind, string> = {
  primary:
    'raised sinks text-on-primary [--fill:var(--primary)] [--edge:oklch(from_var(--primary)_calc(l-0.05)_c_h)] [--ledge:oklch(from_var(--primary)_calc(l-0.13)_c_h)]',
  secondary: 'raised sinks text-ink',
  soft: 'raised sinks text-on-primary-soft [--fill:var(--primary-soft)] [--edge:oklch(from_var(--primary-soft)_calc(l-0.05)_c_h)] [--ledge:oklch(from_var(--primary-soft)_calc(l-0.12)_c_h)]',
  quiet: 'rounded-lg text-primary hover:bg-surface-mid active:bg-surface-high',
  danger:
    'raised sinks text-on-red [--fill:var(--red)] [--edge:oklch(from_var(--red)_calc(l-0.05)_c_h)] [--ledge:oklch(from_var(--red)_calc(l-0.13)_c_h)]',
}

const sizes: Record<ButtonSize, string> = {
  small: 'min-h-11 gap-1.5 px-4 py-2 text-sm rounded-[12px]',
  medium: 'min-h-12 gap-2 px-5 py-2.5 text-base rounded-[14px]',
  large: 'min-h-14 gap-2.5 px-6 py-3 text-lg rounded-lg',
}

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
        'relative inline-flex items-center justify-center text-center font-semibold [&_svg]:size-[1.25em] [&_svg]:flex-none',
        kinds[kind],
        sizes[size],
        wide && 'w-full',
        disabled && !busy && 'opacity-45',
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
      className={classNames(
        'inline-grid size-11 flex-none place-items-center rounded-[14px] text-ink disabled:opacity-45 [&_svg]:size-6',
        kind === 'raised' ? 'raised sinks' : 'transition-colors hover:bg-surface-mid active:bg-surface-high',
        className,
      )}
      {...rest}
    />
  )
}
