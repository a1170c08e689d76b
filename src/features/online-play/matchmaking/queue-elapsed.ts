import { useEffect, useReducer, useState } from 'react'
import { parseIsoDate } from '#core/json.ts'

/** When the wait began; a time that cannot be read or has yet to come counts as now. */
function queueStart(queuedAt: string): number {
  return Math.min(parseIsoDate(queuedAt)?.getTime() ?? Number.POSITIVE_INFINITY, Date.now())
}

const day = 86_400

function queueElapsedSeconds(start: number): number {
  return Math.min(Math.max(Math.trunc((Date.now() - start) / 1000), 0), day)
}

export function formatQueueTime(seconds: number): string {
  const twoDigits = (value: number) => String(value).padStart(2, '0')
  return `${twoDigits(Math.trunc(seconds / 60))}:${twoDigits(seconds % 60)}`
}

/** How long a ticket has waited for an opponent, in seconds; counts on while it is shown. */
export function useQueueElapsed({ ticketId, queuedAt }: { ticketId: string; queuedAt: string }): number {
  const [, redraw] = useReducer((ticks: number) => ticks + 1, 0)
  const [queue, setQueue] = useState(() => ({ ticketId, start: queueStart(queuedAt) }))
  if (queue.ticketId !== ticketId) setQueue({ ticketId, start: queueStart(queuedAt) })
  useEffect(() => {
    const ticker = setInterval(redraw, 1000)
    return () => clearInterval(ticker)
  }, [])
  return queueElapsedSeconds(queue.start)
}
