import { grades } from '#server/problems/body.ts'
import type { Described } from './describe.ts'

/** What a technique adds for someone who has to see it first. */
const SURPRISES: Readonly<Record<string, number>> = {
  net: 3.3,
  snapback: 2,
  'connect-and-die': 2,
  'throw-in': 2,
  sacrifice: 2,
}

/** The classical collections were made for strong players, and hide more than can be measured. */
const CLASSICAL = 4
/** On a whole board the place must be found first. */
const WHOLE_BOARD = 1

/** However well it is hidden, a group that is settled by one move is no problem for strong players: what lies beyond counts less. */
const ENOUGH_FOR_LENGTH = [17.5, 23, 28, 99]
const BEYOND = 0.4

type Graded = Pick<Described, 'kind' | 'techniques' | 'source' | 'story' | 'measures'>

/**
 * How hard a problem is, as a place among the grades that may lie between two of them. The numbers come from the
 * grades that a teacher gave to 150 problems.
 */
export function difficulty({ kind, techniques, source, story, measures }: Graded): number {
  const { moves, rank, chance, work, open } = measures
  const surprise = Math.max(0, ...techniques.map((technique) => SURPRISES[technique] ?? 0))
  const length = Math.min(moves, 4)
  const unseen = Math.min(rank, 6)
  const depth = Math.log10(1 + work)
  const place = story ? WHOLE_BOARD : 0
  switch (kind) {
    case 'capture':
      if (techniques.includes('capture') && moves === 1) return place - 1 + 2.2 * (1 - chance) + 0.5 * unseen
      // Two steps, atari and take, are what everybody learns first.
      if (length <= 2 && surprise === 0) return 3 + place + depth + 3 * (1 - chance) + 0.4 * unseen
      return 3.7 + place + 1.4 * length + 1.1 * depth + 1.2 * (1 - chance) + 0.3 * unseen + surprise
    case 'save':
      return 1.5 + place + 1.7 * (length - 1) + depth + 2.5 * (1 - chance) + 0.4 * unseen
    case 'fork':
      return 7 + place + 2 * (1 - chance) + 0.4 * unseen
    case 'race':
      return 5 + 1.8 * length + 1.4 * depth + 2.8 * (1 - chance) + 0.2 * unseen
    default: {
      const known = source === 'game' ? 0 : CLASSICAL
      const seen = 3.7 + 2.35 * depth + 2.8 * (1 - chance) + 0.2 * unseen + 0.62 * Math.min(open, 10) + known
      const sum = seen + 2.7 * length
      return sum - (1 - BEYOND) * Math.max(0, sum - ENOUGH_FOR_LENGTH[length - 1]!)
    }
  }
}

export function gradeOf(problem: Graded): string {
  return grades[Math.min(grades.length - 1, Math.max(0, Math.round(difficulty(problem))))]!
}
