import { CircleOff, Flag, Handshake, Hourglass, type LucideIcon, Trophy } from 'lucide-react'
import type { OnlineGameOutcome } from './outcome.ts'
import './results.css'

const icons: Readonly<Record<OnlineGameOutcome, LucideIcon>> = {
  win: Trophy,
  loss: Flag,
  draw: Handshake,
  aborted: CircleOff,
  invalid: CircleOff,
  ended: Flag,
  pending: Hourglass,
}

/** Tells by its colour whether the game was won or lost. */
export function OutcomeBadge({ outcome }: { outcome: OnlineGameOutcome }) {
  const Icon = icons[outcome]
  return (
    <span className="outcome-badge" data-outcome={outcome}>
      <Icon aria-hidden />
    </span>
  )
}
