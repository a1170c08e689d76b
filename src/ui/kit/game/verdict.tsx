import type { ReactNode } from 'react'
import type { StoneColor } from '#core/go/stone.ts'
import { classNames } from '../class-names.ts'
import { Stone } from '../stones.tsx'

interface VerdictProps {
  readonly winner: StoneColor | undefined
  readonly children: ReactNode
  readonly className?: string
  readonly 'data-key'?: string
}

/** How a game ended for the player, beside a stone of the winner's colour. */
export function Verdict({ winner, children, className = 'text-3xl', 'data-key': dataKey }: VerdictProps) {
  return (
    <span data-key={dataKey} className={classNames('flex items-center gap-3 font-display font-semibold', className)}>
      {winner && <Stone black={winner === 'black'} className="text-[0.9em]" />}
      {children}
    </span>
  )
}
