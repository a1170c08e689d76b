import type { ComponentProps } from 'react'
import { classNames } from './class-names.ts'

/** The rounded sheet that holds most of what the app shows. Another fill: `className="[--fill:var(--surface-mid)]"`. */
export function AppCard({ className, ...rest }: ComponentProps<'div'>) {
  return <div className={classNames('card raised', className)} {...rest} />
}

export interface ActionBarProps extends ComponentProps<'div'> {
  /** Flush with the bottom edge of the screen. */
  docked?: boolean
}

/** Holds a row of buttons; floating, or docked to the bottom edge. */
export function ActionBar({ docked = false, className, ...rest }: ActionBarProps) {
  return <div className={classNames('action-bar', docked && 'action-bar-docked', className)} {...rest} />
}
