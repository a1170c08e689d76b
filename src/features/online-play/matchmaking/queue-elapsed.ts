import { useState } from 'react'
import { parseIsoDate } from '#core/json.ts'
import { formatClock } from '#ui/kit/game/clock.tsx'
import { useTick } from '#ui/tick.ts'

/** When the wait began; a time that cannot be read or has yet to come counts as now. */
function queueStart(queuedAt: string): number {
  return Math.min(parseIsoDate(queuedAt)?.getTime() ?? Number.POSITIVE_INFINITY, Date.now())
}

const day = 24 * 60 * 60 * 1000

/** How long a ticket has waited for an opponent; counts on while it is shown. */
export function useQueueElapsed({ ticketId, queuedAt }: { ticketId: string; queuedAt: string }): string {
  useTick(1000)
  const [queue, setQueue] = useState(() => ({ ticketId, start: queueStart(queuedAt) }))
  if (queue.ticketId !== ticketId) setQueue({ ticketId, start: queueStart(queuedAt) })
  return formatClock(Math.min(Date.now() - queue.start, day))
}
