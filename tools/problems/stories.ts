import { columnOf, EMPTY, rowOf } from '#engine/points.ts'
import { forkedBy } from '#engine/solving/fork.ts'
import { fieldOf, type Puzzle, winningMoves } from '#engine/solving/puzzle.ts'
import type { Solver } from '#engine/solving/solver.ts'
import { isClear } from './clear.ts'
import { chainsOf } from './cut.ts'
import type { Find, Kind } from './finders.ts'
import { forksOn, isFork } from './forks.ts'
import { firstThoughts } from './prior.ts'

const SIZE = 9
const FIRST = 9
const LAST = 36
const MOST_PER_GAME = 2
const PAUSE = 8

interface Moment {
  readonly kind: Kind
  readonly puzzle: Puzzle
  readonly solution: number
  readonly mood: string
}

/** Small games between two beginners, and the moments in them when one move decides. */
export function* findStories(solver: Solver, seed: number): Generator<Find> {
  let state = seed + 1
  const random = () => {
    state = (Math.imul(state, 1103515245) + 12345) >>> 0
    return (state >>> 8) / 2 ** 24
  }
  for (let game = 0; ; game++) {
    const field = fieldOf(SIZE, new Map())
    let found = 0
    let next = FIRST
    for (let turn = 0, mover = 1, last = 0; turn < LAST && found < MOST_PER_GAME; turn++, mover = 3 - mover) {
      const stones = new Map(field.region.flatMap((at) => (field.cells[at] ? [[at, field.cells[at]!] as const] : [])))
      const moment = turn >= next && last !== 0 && field.ko === 0 ? momentIn(solver, stones, mover, last) : undefined
      if (moment) {
        const from = { source: 'game', game: 1_000_000 + seed * 10_000 + game }
        yield { ...moment, solutions: [moment.solution], ...from, story: moment.mood, last }
        found++
        next = turn + PAUSE
      }
      const move = pickMove(stones, mover, turn < 8 ? 0.4 : 0.75, random())
      if (!move || move === field.ko || field.cells[move] !== EMPTY || !field.play(move, mover)) break
      last = move
    }
  }
}

function moodOf(target: readonly number[], last: number): string {
  if (target.includes(last)) return 'walked'
  const distances = target.map((stone) =>
    Math.max(Math.abs(columnOf(stone) - columnOf(last)), Math.abs(rowOf(stone) - rowOf(last))),
  )
  return Math.min(...distances) <= 2 ? 'beside' : 'forgot'
}

/** Good moves are likelier, but beginners play all sorts of things: the more, the smaller `care` is. */
function pickMove(stones: ReadonlyMap<number, number>, mover: number, care: number, chance: number): number {
  const thoughts = firstThoughts({ size: SIZE, stones, mover, attacker: mover, target: [] }).slice(0, 20)
  const weights = thoughts.map((thought) => thought.chance ** care)
  let left = chance * weights.reduce((sum, weight) => sum + weight, 0)
  for (const [index, weight] of weights.entries()) {
    left -= weight
    if (left < 0) return thoughts[index]!.move
  }
  return 0
}

function momentIn(
  solver: Solver,
  stones: ReadonlyMap<number, number>,
  mover: number,
  last: number,
): Moment | undefined {
  const board = { size: SIZE, stones, mover }
  const field = fieldOf(SIZE, stones)
  for (const move of [...forksOn(field, mover)]) {
    const puzzle: Puzzle = { ...board, attacker: mover, target: [] }
    const forked = forkedBy(puzzle, move)
    if (!forked || !isFork(solver, puzzle, move)) continue
    const target = chainsOf(puzzle).filter((chain) => forked.some((stone) => chain.includes(stone)))
    return { kind: 'fork', puzzle: { ...puzzle, target: target.flat() }, solution: move, mood: 'fork' }
  }
  for (const target of chainsOf({ ...board, attacker: mover, target: [] })) {
    const own = stones.get(target[0]!)!
    const liberties = field.countLiberties(target[0]!, 3)
    if (liberties === 3 || target.length > 9) continue
    const puzzle: Puzzle = { ...board, attacker: 3 - own, target }
    const fight = { field, target, attacker: 3 - own, chase: true }
    solver.open(fight, mover)
    if (solver.takes(3 - mover, 1000) !== (mover === own)) continue
    const wins = winningMoves(solver, fight, mover, 2000)
    if (wins?.length !== 1 || !isClear(solver, puzzle, wins[0]!)) continue
    if (own === mover) return { kind: 'save', puzzle, solution: wins[0]!, mood: liberties === 1 ? 'atari' : 'danger' }
    return { kind: 'capture', puzzle, solution: wins[0]!, mood: moodOf(target, last) }
  }
  return undefined
}
