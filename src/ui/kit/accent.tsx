import type { ReactNode } from 'react'
import { clamp } from '#core/clamp.ts'
import { classNames } from './class-names.ts'
import { PressableSurface, type PressableSurfaceProps } from './pressable.tsx'

/** What a thing is about; each has its own pigment. */
export type AccentKind = 'ai' | 'challenge' | 'games' | 'ladder' | 'learn' | 'problems' | 'progress' | 'review'

export interface AccentCardProps extends PressableSurfaceProps {
  accent: AccentKind
}

/** A card to tap, tinted with its subject. */
export function AccentCard({ accent, className, ...rest }: AccentCardProps) {
  return <PressableSurface data-accent={accent} className={classNames('accent-card raised', className)} {...rest} />
}

/** An icon on a rounded square, `size` pixels wide; tools and settings have no accent. */
export function AccentIconBadge({
  icon,
  accent,
  solid = false,
  size = 40,
}: {
  icon: ReactNode
  accent?: AccentKind
  solid?: boolean
  size?: number
}) {
  return (
    <span data-accent={accent} data-solid={solid || undefined} className="accent-badge" style={{ width: size }}>
      {icon}
    </span>
  )
}

/** A short label on a pill. */
export function AccentChip({ accent, children }: { accent: AccentKind; children: ReactNode }) {
  return (
    <span data-accent={accent} className="accent-chip">
      {children}
    </span>
  )
}

/** How far something has come, from 0 to 1. */
export function AccentProgressBar({
  value,
  height = 10,
  label,
  accent = 'progress',
}: {
  value: number
  height?: number
  label: string
  accent?: AccentKind
}) {
  const share = Number.isNaN(value) ? 0 : clamp(value)
  return (
    <div
      role="progressbar"
      aria-label={label}
      aria-valuenow={Math.round(share * 100)}
      data-accent={accent}
      className="accent-progress"
      style={{ height }}
    >
      <div style={{ width: `${share * 100}%` }} />
    </div>
  )
}
