import { BLACK, pointAt, WHITE } from '#engine/points.ts'
import type { Puzzle } from '#engine/solving/puzzle.ts'
import type { ProblemBody } from './body.ts'
import { namesIn } from './document.ts'

export type Stored = Pick<ProblemBody, 'kind' | 'size' | 'black' | 'white' | 'toPlay' | 'target' | 'region' | 'tree'>

export const pointOf = (name: string): number => pointAt(name.charCodeAt(0) - 97, name.charCodeAt(1) - 97)

/** A problem as the solver sees it, from what stands in its file. */
export function puzzleOf({ size, black, white, toPlay, target, region }: Stored): Puzzle {
  const stones = new Map<number, number>()
  for (const name of namesIn(black)) stones.set(pointOf(name), BLACK)
  for (const name of namesIn(white)) stones.set(pointOf(name), WHITE)
  const atStake = namesIn(target).map(pointOf)
  return {
    size,
    stones,
    mover: toPlay === 'b' ? BLACK : WHITE,
    attacker: 3 - stones.get(atStake[0]!)!,
    target: atStake,
    region: region ? namesIn(region).map(pointOf) : undefined,
  }
}
