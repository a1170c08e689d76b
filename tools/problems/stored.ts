import { BLACK, WHITE } from '#engine/points.ts'
import type { ProblemBody } from '#server/problems/body.ts'
import { namesIn } from '#server/problems/document.ts'
import type { Puzzle } from './puzzle.ts'
import { pointOf } from './tags.ts'

export type Stored = Pick<ProblemBody, 'kind' | 'size' | 'black' | 'white' | 'toPlay' | 'target' | 'region' | 'tree'>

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
