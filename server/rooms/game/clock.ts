import { timeAfter, timeAfterMove, timeUntilUp } from '#core/go/game-clock.ts'
import { opponentOf } from '#core/go/stone.ts'
import type { Room } from './room.ts'

/** A move may have been on its way for so long without costing its player time. */
const onTheWayMs = 500

type Clocks = Pick<Room, 'clocks' | 'running'>

/** When the running side's time is up, moves on their way included. */
export function flagFallsAt({ clocks, running, time }: Room): number | undefined {
  return running && running.since + timeUntilUp(clocks[running.color], time.periodMs) + onTheWayMs
}

/** Charges a turn to its player's clock and starts the other one. */
export function pressClock({ clocks, running, time }: Room, now: number, thinkMs?: number): Clocks {
  if (!running) return { clocks }
  const { color, since } = running
  const elapsed = Math.max(now - since, 0)
  const thought = Math.min(elapsed, Math.max(thinkMs ?? elapsed, elapsed - onTheWayMs, 0))
  const inTime = Math.min(thought, timeUntilUp(clocks[color], time.periodMs) - 1)
  const left = timeAfterMove(clocks[color], inTime, time.periodMs) ?? clocks[color]
  return { clocks: { ...clocks, [color]: left }, running: { color: opponentOf(color), since: now } }
}

/** Charges what was thought so far. Then no clock runs. */
export function stopClock({ clocks, running, time }: Room, now: number): Clocks {
  if (!running) return { clocks }
  const { color, since } = running
  const left = timeAfter(clocks[color], Math.max(now - since, 0), time.periodMs)
  return { clocks: { ...clocks, [color]: left ?? { mainMs: 0, periods: 0, periodMs: 0 } }, running: undefined }
}
