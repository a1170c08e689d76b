import type { ReactNode } from 'react'
import { classNames } from '../class-names.ts'

const tones = {
  primary: 'border-primary bg-primary text-on-primary',
  amber: 'border-amber/40 bg-amber-soft text-on-amber-soft',
  green: 'border-green/40 bg-green-soft text-on-green-soft',
  blue: 'border-blue/40 bg-blue-soft text-on-blue-soft',
  red: 'border-red/40 bg-red-soft text-on-red-soft',
} as const

export interface ActionTileProps {
  icon: ReactNode
  label: string
  tone: keyof typeof tones
  /** Without it the tile is pale and does nothing. */
  onTap?: (() => void) | undefined
  compact?: boolean
  'data-key'?: string
}

/** A command on a pill. */
export function ActionTile({ icon, label, tone, onTap, compact = false, ...rest }: ActionTileProps) {
  return (
    <button
      type="button"
      disabled={!onTap}
      onClick={onTap}
      className={classNames(
        'inline-flex items-center justify-center rounded-full border font-medium transition-colors duration-200',
        'active:brightness-95 disabled:opacity-45',
        compact
          ? 'gap-1 px-2 py-1 text-[11px]/4 [&>svg]:size-3'
          : 'min-h-11 gap-2 px-(--tile-padding,1rem) py-2 text-sm [&>svg]:size-4',
        tones[tone],
      )}
      {...rest}
    >
      {icon}
      {label}
    </button>
  )
}

export interface SmallButtonProps {
  icon: ReactNode
  tooltip: string
  onTap?: (() => void) | undefined
  'data-key'?: string
}

/** Steps through something, one picture after another. */
export function StepChip(props: SmallButtonProps) {
  return (
    <SmallButton
      {...props}
      className="rounded-[10px] bg-surface-mid p-1 after:-inset-x-1.25 after:-inset-y-2.5 [&>svg]:size-3.5"
    />
  )
}

/** Floats over a board. */
export function CircleIconButton(props: SmallButtonProps) {
  return (
    <SmallButton
      {...props}
      className="grid size-8 place-items-center rounded-full bg-surface shadow-[0_2px_6px_var(--shadow-strong)] after:-inset-1.5 [&>svg]:size-[15px]"
    />
  )
}

function SmallButton({ icon, tooltip, onTap, className, ...rest }: SmallButtonProps & { className: string }) {
  return (
    <button
      type="button"
      aria-label={tooltip}
      title={tooltip}
      disabled={!onTap}
      onClick={onTap}
      // The finger finds it although it looks small.
      className={classNames('relative border border-line text-ink after:absolute active:brightness-95', className)}
      {...rest}
    >
      {icon}
    </button>
  )
}
