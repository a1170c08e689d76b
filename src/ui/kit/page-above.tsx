import './page-motion.css'
import './page-above.css'
import { type ReactNode, useEffect, useState } from 'react'
import { useFollowingFocus } from '../page-element.ts'

const leavingMs = 240

interface PageAboveProps {
  /** Lies on the page while it is there, and covers it. */
  readonly above: ReactNode
  /** The page itself, which stays as it is. */
  readonly children: ReactNode
}

/** A page that opens others on itself, which come and go as the app's pages do. */
export function PageAbove({ above, children }: PageAboveProps) {
  const [last, setLast] = useState(above)
  if (above && above !== last) setLast(above)
  const isLeaving = !above && Boolean(last)
  useEffect(() => {
    if (!isLeaving) return
    const timer = setTimeout(() => setLast(undefined), leavingMs)
    return () => clearTimeout(timer)
  }, [isLeaving])
  const isCovered = Boolean(above)
  const [lower, setLower] = useState<HTMLElement | null>(null)
  const [upper, setUpper] = useState<HTMLElement | null>(null)
  useFollowingFocus(lower, !isCovered)
  useFollowingFocus(upper, isCovered)
  return (
    <div className="relative h-full overflow-clip">
      <div
        ref={setLower}
        tabIndex={-1}
        className="page-below h-full"
        data-covered={isCovered || undefined}
        inert={isCovered}
      >
        {children}
      </div>
      {last && (
        <div
          ref={setUpper}
          tabIndex={-1}
          className="page-above"
          data-leaving={isLeaving || undefined}
          inert={isLeaving}
        >
          {last}
        </div>
      )}
    </div>
  )
}
