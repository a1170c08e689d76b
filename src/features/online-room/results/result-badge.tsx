import { CircleOff, Flag, Handshake, Hourglass, type LucideIcon, Trophy } from 'lucide-react'
import { OutcomeBadge } from '#ui/kit/game/outcome-badge.tsx'
import type { OnlineGameOutcome } from './outcome.ts'

const icons: Readonly<Record<OnlineGameOutcome, LucideIcon>> = {
  win: Trophy,
  loss: Flag,
  draw: Handshake,
  aborted: CircleOff,
  invalid: CircleOff,
  ended: Flag,
  pending: Hourglass,
}

/** Tells at a glance whether the game was won or lost. */
export function ResultBadge({ outcome }: { outcome: OnlineGameOutcome }) {
  const Icon = icons[outcome]
  return <OutcomeBadge animate tone={outcome === 'win' || outcome === 'loss' ? outcome : 'neutral'} icon={<Icon />} />
}
