/** What one side has left: main time, then periods of byo-yomi that come back whole with every move made in time. */
export interface ClockTime {
  readonly mainMs: number
  /** The current period counts. */
  readonly periods: number
  /** What is left of the current period. It has no meaning as long as there is main time. */
  readonly periodMs: number
}

/** What is left of a running clock after so long, or undefined when the time is up. */
export function timeAfter(time: ClockTime, elapsedMs: number, periodLengthMs: number): ClockTime | undefined {
  const { mainMs, periods } = time
  if (elapsedMs < mainMs) return { ...time, mainMs: mainMs - elapsedMs }
  const current = currentPeriodMs(time, periodLengthMs)
  const over = elapsedMs - Math.max(mainMs, 0) - current
  if (periods < 1 || periodLengthMs < 1 || over >= periodLengthMs * (periods - 1)) return undefined
  if (over < 0) return { mainMs: 0, periods, periodMs: -over }
  const spent = Math.floor(over / periodLengthMs) + 1
  return { mainMs: 0, periods: periods - spent, periodMs: periodLengthMs - (over % periodLengthMs) }
}

/** What a side begins its next turn with when its move took so long; undefined when it came too late. */
export function timeAfterMove(time: ClockTime, elapsedMs: number, periodLengthMs: number): ClockTime | undefined {
  const left = timeAfter(time, elapsedMs, periodLengthMs)
  return left && left.mainMs === 0 ? { ...left, periodMs: periodLengthMs } : left
}

/** How long a side can think until its time is up. */
export function timeUntilUp(time: ClockTime, periodLengthMs: number): number {
  const { mainMs, periods } = time
  if (periods < 1 || periodLengthMs < 1) return Math.max(mainMs, 0)
  return Math.max(mainMs, 0) + currentPeriodMs(time, periodLengthMs) + periodLengthMs * (periods - 1)
}

/** A fresh period begins when the main time runs out. */
function currentPeriodMs({ mainMs, periodMs }: ClockTime, periodLengthMs: number): number {
  return mainMs > 0 || periodMs < 1 || periodMs > periodLengthMs ? periodLengthMs : periodMs
}
