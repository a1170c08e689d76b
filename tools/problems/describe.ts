import { BLACK, columnOf, EMPTY, rowOf } from '#engine/points.ts'
import { fightOf, type Puzzle } from '#engine/solving/puzzle.ts'
import type { Solver } from '#engine/solving/solver.ts'
import type { Answer } from '#server/problems/body.ts'
import { isClear } from './clear.ts'
import { shrink, thicken } from './cut.ts'
import type { Find, Kind } from './finders.ts'
import { forkTree, isFork } from './forks.ts'
import { firstThoughts } from './prior.ts'
import { isOnEdge, isShapely } from './shape.ts'
import { sameProblemKey } from './symmetry.ts'
import { tagsOf } from './tags.ts'
import { nameOf, TreeMaker } from './tree.ts'

/** What can be measured of a problem, and says how hard it is. */
export interface Measures {
  /** How many moves the player makes on the main line. */
  readonly moves: number
  /** How many nearby moves a good player would sooner think of than of the right one, and how likely the right one is. */
  readonly rank: number
  readonly chance: number
  /** Nearby moves, and empty points of the fight. */
  readonly options: number
  readonly open: number
  /** How much the solver looked at to tell right from wrong. */
  readonly work: number
}

export interface Described {
  readonly key: string
  readonly kind: Kind
  readonly size: number
  readonly black: string
  readonly white: string
  readonly toPlay: 'b' | 'w'
  readonly target: string
  /** All points where the fight goes on; empty for a chase on the open board. */
  readonly region: string
  readonly techniques: readonly string[]
  readonly source: string
  readonly game?: number
  readonly story?: string
  readonly last?: string
  readonly measures: Measures
  readonly tree: readonly Answer[]
}

/** How many wrong moves are answered: on the open board, and in a closed fight, where every point tempts somebody. */
const WRONG = 4
const WRONG_INSIDE = 7
const LIMIT = 50_000

/** Works out the solution tree and the measures of a problem. */
export function describe(solver: Solver, find: Find): Described | undefined {
  const isOfFork = find.kind === 'fork'
  const small = shrink(solver, thicken(find.puzzle), find.solutions[0]!, isOfFork ? isFork : undefined)
  if (!small) return undefined
  const { puzzle } = small
  const solutions = find.solutions.map(small.move)
  const fight = fightOf(puzzle)
  const { mover, stones, target } = puzzle
  if (!puzzle.region && !isOfFork && !isClear(solver, puzzle, solutions[0]!)) return undefined
  const isGroup = find.kind === 'kill' || find.kind === 'live'
  if (find.kind === 'race' && !isOnEdge(puzzle.size, puzzle.region!)) return undefined
  if (isGroup && find.source === 'game' && !isShapely(fight.field, target, puzzle.region!)) return undefined

  solver.open(fight, 3 - mover)
  let work = 0
  const options = isOfFork ? [] : solver.listMoves(mover)
  for (const move of options) {
    if (fight.field.cells[move] !== EMPTY || !fight.field.play(move, mover)) continue
    solver.takes(3 - mover, LIMIT)
    work += solver.nodes
    fight.field.undo()
  }

  const isNear = (point: number) =>
    [...target, ...solutions].some(
      (other) => Math.max(Math.abs(columnOf(point) - columnOf(other)), Math.abs(rowOf(point) - rowOf(other))) <= 2,
    )
  const thoughts = firstThoughts(puzzle).filter(({ move }) =>
    puzzle.region ? puzzle.region.includes(move) : isNear(move),
  )
  const sum = thoughts.reduce((total, { chance }) => total + chance, 0)
  const rank = thoughts.findIndex(({ move }) => solutions.includes(move))
  // Beginners go for the liberties of the stones at stake, whatever a good player thinks of.
  const liberties = puzzle.region
    ? []
    : Array.from(fight.field.liberties.subarray(0, fight.field.countLiberties(target[0]!, 4)))
  const tries = [...new Set([...liberties, ...thoughts.map(({ move }) => move)])]
    .filter((move) => !solutions.includes(move) && fight.field.cells[move] === EMPTY)
    .slice(0, puzzle.region ? WRONG_INSIDE : WRONG)
  const tree = isOfFork
    ? forkTree(solver, puzzle, solutions[0]!, tries)
    : new TreeMaker(solver, fight, mover).make(solutions, tries)
  return {
    key: sameProblemKey(puzzle.size, stones, mover),
    kind: find.kind,
    size: puzzle.size,
    ...stonesByColour(puzzle),
    toPlay: mover === BLACK ? 'b' : 'w',
    target: target.map(nameOf).join(''),
    region: (puzzle.region ?? []).map(nameOf).join(''),
    techniques: isOfFork ? ['double-atari'] : tagsOf(puzzle, tree[0]!),
    source: find.source,
    game: find.game,
    story: find.story,
    last: find.last === undefined ? undefined : nameOf(small.move(find.last)),
    measures: {
      moves: movesOf(tree[0]!),
      rank: rank < 0 ? thoughts.length : rank,
      chance: rank < 0 ? 0 : Number((thoughts[rank]!.chance / sum).toFixed(3)),
      options: thoughts.length,
      open: puzzle.region ? puzzle.region.filter((point) => !stones.has(point)).length : 0,
      work,
    },
    tree,
  }
}

const movesOf = (answer: Answer): number => 1 + (answer[3] ? movesOf(answer[3][0]!) : 0)

function stonesByColour({ stones }: Puzzle): { black: string; white: string } {
  const list = (wanted: number) =>
    [...stones]
      .filter(([, colour]) => colour === wanted)
      .map(([point]) => point)
      .sort((a, b) => a - b)
      .map(nameOf)
      .join('')
  return { black: list(BLACK), white: list(3 - BLACK) }
}
