import type { ReactNode } from 'react'

/** Keeps the room of another text, so that nothing moves when the one takes the place of the other. */
export function Steady({ as, children }: { as: string; children: ReactNode }) {
  return (
    <span className="grid *:[grid-area:1/1]">
      <span aria-hidden className="invisible">
        {as}
      </span>
      <span className="line-clamp-4">{children}</span>
    </span>
  )
}
