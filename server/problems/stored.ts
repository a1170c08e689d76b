import { BLACK, pointAt, WHITE } from '#engine/points.ts'
import type { Puzzle } from '#engine/solving/puzzle.ts'
import type { ProblemBody } from './body.ts'
import { namesIn } from './document.ts'

export type Stored = Pick<ProblemBody, 'kind' | 'size' | 'black' | 'white' | 'toPlay' | 'target' | 'region' | 'tree'>

export const pointOf = (name: string): number => pointAt(name.charCodeAt(0) - 97, name.charCodeAt(1) - 97)

/** A problem as the solver sees it, from what stands in its file. */
export function puzzleOf({ kind, size, black, white, toPlay, target, region }: Stored): Puzzle {
  const stones = new Map<number, number>()
  for (const name of namesIn(black)) stones.set(pointOf(name), BLACK)
  for (const name of namesIn(white)) stones.set(pointOf(name), WHITE)
  const atStake = namesIn(target).map(pointOf)
  const owner = stones.get(atStake[0]!)!
  const mover = toPlay === 'b' ? BLACK : WHITE
  const link = kind === 'connect' || kind === 'cut'
  // Who cannot kill a group can at least keep it from having two eyes.
  const eyes = kind === 'seki' && owner !== mover
  return {
    size,
    stones,
    mover,
    attacker: link || eyes ? owner : 3 - owner,
    target: atStake,
    region: region ? namesIn(region).map(pointOf) : undefined,
    ...(link && { link }),
    ...(eyes && { eyes }),
    ...(kind === 'ko' && { master: mover }),
  }
}
