import { timeUntilUp } from '#core/go/game-clock.ts'
import type { Room, Seat } from '../game/room.ts'

const second = 1000
/** In the opening people play from memory. */
const opening = 0.08

/** How long one of the server's players takes for a move, in milliseconds; `chance` is a number from 0 to 1. */
export function paceOf({ size, moves, clocks, time }: Room, { color }: Seat, chance: number): number {
  const usual = size === 19 ? 4.5 : size === 13 ? 3.5 : 2.8
  const isOpening = moves.length < size * size * opening
  // Most moves come quickly, some take thought.
  const thought = usual * (isOpening ? 0.5 : 1) * (0.45 + 1.6 * chance ** 3)
  const left = clocks[color]
  const bearable = left.mainMs > 0 ? timeUntilUp(left, time.periodMs) / 20 : time.periodMs / 3
  return Math.min(thought * second, bearable)
}
