import './outcome-badge.css'
import type { ReactNode } from 'react'

interface OutcomeBadgeProps {
  readonly icon: ReactNode
  /** How a game went for the player. */
  readonly tone: 'win' | 'loss' | 'neutral'
  /** A win grows in. */
  readonly animate?: boolean
}

/** A sign in a soft light. */
export const OutcomeBadge = ({ icon, tone, animate = false }: OutcomeBadgeProps) => (
  <span aria-hidden className="outcome-badge" data-tone={tone} data-animate={animate || undefined}>
    {icon}
  </span>
)
