import { type ClockTime, timeAfter, timeAfterMove } from '#core/go/game-clock.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'
import { type GameClock, type GameSession, isOver, isPaused } from './game-session.ts'

/** What a player reads on a clock. */
export interface ShownTime {
  readonly ms: number
  /** Absent in main time, and when the time is up. */
  readonly periods?: number
}

/** What a side has left after the clock has run on for so long. */
export function clockRemaining(clock: GameClock, color: StoneColor, elapsedMs: number): ShownTime {
  const left = timeAfter(clock[color], charged(clock, color, elapsedMs), clock.periodLengthMs)
  if (!left) return { ms: 0 }
  return left.mainMs > 0 ? { ms: left.mainMs } : { ms: left.periodMs, periods: left.periods }
}

/** What a side has left now; undefined in a game without a clock. */
export function shownTime(session: GameSession, color: StoneColor): ShownTime | undefined {
  return session.clock && clockRemaining(session.clock, color, elapsedOnRunningClock(session))
}

/** For how long the clock has run since the server read it. */
export function elapsedOnRunningClock(session: GameSession): number {
  const { clock } = session
  if (!clock?.running || isOver(session) || isPaused(session)) return 0
  return Math.max(0, Math.trunc(performance.now() - clock.readAt))
}

const spent: ClockTime = { mainMs: 0, periods: 0, periodMs: 0 }

/** The clock after a move, as the server will write it. */
export function chargeClockForMove(clock: GameClock, color: StoneColor, elapsedMs: number): GameClock {
  const left = timeAfterMove(clock[color], charged(clock, color, elapsedMs), clock.periodLengthMs)
  return {
    ...clock,
    [color]: left ?? { ...spent, periodMs: clock.periodLengthMs },
    running: clock.running && opponentOf(color),
    readAt: performance.now(),
  }
}

function charged(clock: GameClock, color: StoneColor, elapsedMs: number): number {
  return clock.running === color ? Math.max(0, elapsedMs) : 0
}
