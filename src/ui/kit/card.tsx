import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'

/** The rounded sheet that holds most of what the app shows. Another fill: `className="[--fill:var(--surface-mid)]"`. */
export function AppCard({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('raised mb-1 overflow-clip rounded-md flat:mb-0', className)} {...rest} />
}

export interface ActionBarProps extends ComponentProps<'div'> {
  /** Flush with the bottom edge of the screen. */
  docked?: boolean
}

/** Holds a row of buttons; floating, or docked to the bottom edge. */
export function ActionBar({ docked = false, className, ...rest }: ActionBarProps) {
  return (
    <div
      className={classNames('action-bar flex items-center gap-3 p-3', docked && 'action-bar-docked', className)}
      {...rest}
    />
  )
}
