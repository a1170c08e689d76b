import { namesIn } from '#server/problems/document.ts'
import type { Described } from './describe.ts'

const MOST_STONES = 34
const MOST_OPEN_STONES = 25
const MOST_RACING_STONES = 26
const NEAR = 2

/** Whether a teacher would set a problem: nothing that has no part in it, not too big for what it asks, and something to find. */
export function isWorthSetting({ kind, black, white, target, story, measures, tree }: Described): boolean {
  if (tree.every(([, verdict]) => verdict !== '-')) return false
  if (story) return true
  const stones = namesIn(black + white)
  const { moves, chance, work } = measures
  if (kind === 'capture' || kind === 'save' || kind === 'fork') {
    if (stones.length > MOST_OPEN_STONES) return false
    // A stone far away may stop a ladder, but one that is to be saved has no use for it.
    const centre = [...namesIn(target), tree[0]![0]]
    return kind !== 'save' || stones.every((name) => centre.some((other) => distance(name, other) <= NEAR))
  }
  // With two points to choose from everybody guesses.
  if (tree.filter(([, verdict]) => verdict === '-').length < 2) return false
  // A race with a single step is no race, and a long frame hides what it is about.
  if (kind === 'race' && (stones.length > MOST_RACING_STONES || (moves === 1 && tree[1]?.[1] !== '+'))) return false
  // A big position with a move that nobody could miss is dull.
  return stones.length <= MOST_STONES && !(stones.length > 20 && moves === 1 && chance > 0.9 && work < 100)
}

const distance = (one: string, other: string): number =>
  Math.max(Math.abs(one.charCodeAt(0) - other.charCodeAt(0)), Math.abs(one.charCodeAt(1) - other.charCodeAt(1)))
