import type { Board } from './board.ts'
import { BLACK, EDGE, EMPTY, POINTS, ROW, STEPS } from './points.ts'
import { commonSolver, fightFor } from './solving/fight.ts'
import type { Fight } from './solving/solver.ts'
import { ownerOfChain } from './territory.ts'

/** With more free points around it a group is not enclosed. */
const MOST_FREE = 12

/** Positions that are tried for one question, and for all of them. */
const MOST_TRIED = 10_000
const MOST_IN_ALL = 40_000

/** Stones that belong to one side more surely than this are left alone. */
const SAFE = 0.8

/** A chain that belongs to its colour less surely is no wall to be relied on. */
const STANDS = 0.5

/** What is left of a view of groups that race: nobody takes it for settled. */
const OPEN = 0.5

/** So surely belongs to somebody what was tried out. */
const SURELY = 0.95

/** Moves on which the life of an enclosed group hangs, and how many points change hands with it. */
export interface Vital {
  readonly moves: readonly number[]
  readonly worth: number
}

/** A chain around a group that can be taken with so few moves is no wall yet. */
const WEAK = 3

/** Stones of one colour with the free points between them, where the other colour stands all around. */
interface Enclosure {
  readonly colour: number
  readonly stones: readonly number[]
  readonly free: readonly number[]
  /** Free points where the walls can be attacked. */
  readonly outside: readonly number[]
}

/** The largest group in doubt whose life depends on who plays first, with the moves that decide it for the side to move. */
export function findVital(board: Board, owners: Float32Array, toMove: number): Vital | undefined {
  const trial = new Trial(board)
  for (const group of listDoubtful(board, owners)) {
    const moves = trial.decidingMoves(group, toMove)
    if (moves.length > 0) return { moves, worth: worthOf(group) }
  }
  return undefined
}

/**
 * Gives enclosed groups in doubt to whom they will belong when both sides play well. A trial takes for granted that the walls
 * around a group stand: who dies between walls that are in doubt themselves is in a race, and stays open. Answers whether
 * there are such races.
 */
export function settleGroups(board: Board, owners: Float32Array, toMove: number): boolean {
  const trial = new Trial(board)
  const give = ({ stones, free }: Enclosure, colour: number) => {
    // Of several chains some may be taken although the rest lives.
    const isOne = stones.every((stone) => board.chain[stone] === board.chain[stones[0]!])
    const inDoubt = [...stones, ...free].filter((point) => isOne || Math.abs(owners[point]!) < SAFE)
    for (const point of inDoubt) owners[point] = colour === BLACK ? SURELY : -SURELY
  }
  let dying: Enclosure[] = []
  for (const group of listDoubtful(board, owners)) {
    const lives = trial.lives(group, toMove)
    if (lives) give(group, group.colour)
    else if (lives === false) dying.push(group)
  }
  // The end of one fight may decide the next.
  for (let left = Number.POSITIVE_INFINITY; dying.length < left; ) {
    left = dying.length
    dying = dying.filter((group) => {
      const walls = trial.weakestWall(group, owners)
      if (Math.abs(walls) < STANDS) return true
      give(group, walls > 0 ? 3 - group.colour : group.colour)
      return false
    })
  }
  for (const { stones, free } of dying) for (const point of [...stones, ...free]) owners[point]! *= OPEN
  return dying.length > 0
}

const worthOf = ({ stones, free }: Enclosure) => 2 * stones.length + free.length

/** The largest ones first. */
function listDoubtful(board: Board, owners: Float32Array): Enclosure[] {
  const isInDoubt = ({ stones }: Enclosure) =>
    Math.abs(stones.reduce((sum, stone) => sum + owners[stone]!, 0)) < SAFE * stones.length
  return listEnclosed(board)
    .filter(isInDoubt)
    .sort((a, b) => worthOf(b) - worthOf(a))
}

function listEnclosed(board: Board): Enclosure[] {
  const seen = new Uint8Array(POINTS)
  const found: Enclosure[] = []
  for (let row = 1; row <= board.size; row++) {
    for (let start = row * ROW + 1; start <= row * ROW + board.size; start++) {
      const colour = board.stones[start]!
      if (colour === EMPTY || colour === EDGE || seen[start]) continue
      const points = [start]
      const inside = new Set(points)
      let free = 0
      for (const point of points) {
        if (board.stones[point] === EMPTY && ++free > MOST_FREE) break
        for (const step of STEPS.subarray(0, 4)) {
          const next = point + step
          const stone = board.stones[next]!
          if (inside.has(next) || (stone !== EMPTY && stone !== colour)) continue
          inside.add(next)
          points.push(next)
        }
      }
      for (const point of points) if (board.stones[point] === colour) seen[point] = 1
      if (free > MOST_FREE) continue
      const [stones, open] = [points.filter((p) => board.stones[p] === colour), points.filter((p) => !board.stones[p])]
      found.push({ colour, stones, free: open, outside: listGaps(board, stones, inside) })
    }
  }
  return found
}

/** The liberties of weak chains around some stones, as far as they lie outside. */
function listGaps(board: Board, stones: readonly number[], inside: ReadonlySet<number>): number[] {
  const gaps = new Set<number>()
  for (const stone of stones) {
    for (const step of STEPS.subarray(0, 4)) {
      const next = stone + step
      if (board.stones[next] !== 3 - board.stones[stone]!) continue
      const count = board.countLiberties(next, WEAK)
      if (count < WEAK) for (const liberty of board.found.subarray(0, count)) gaps.add(liberty)
    }
  }
  return [...gaps].filter((point) => !inside.has(point))
}

/** Tries out what becomes of groups. */
class Trial {
  private readonly solver = commonSolver()
  private left = MOST_IN_ALL

  constructor(private readonly board: Board) {}

  /** Whether a group lives when this side moves, ko threats or not. */
  lives(group: Enclosure, toMove: number): boolean | undefined {
    const fight = this.fightFor(group)
    this.solver.open(fight, fight.attacker)
    if (this.isTaken(toMove) === false) return true
    this.solver.open(fight, group.colour)
    return this.isTaken(toMove) === true ? false : undefined
  }

  /** The moves that save or take a group which is lost or safe otherwise. */
  decidingMoves(group: Enclosure, toMove: number): number[] {
    const { solver } = this
    const fight = this.fightFor(group)
    const { field, attacker } = fight
    const wanted = toMove === attacker
    // Without a move it must be lost even with all ko threats, and with one it must be won without any.
    solver.open(fight, toMove)
    if (this.isTaken(3 - toMove) !== !wanted) return []
    solver.open(fight, 3 - toMove)
    if (this.isTaken(toMove) !== wanted) return []
    return [...group.free, ...group.outside].filter((move) => {
      if (!field.play(move, toMove)) return false
      const taken = this.isTaken(3 - toMove)
      field.undo()
      return taken === wanted
    })
  }

  /** How surely the chains around a group belong to their colour (1) that a trial takes to stand for ever. */
  weakestWall(group: Enclosure, owners: Float32Array): number {
    const { field, attacker } = this.fightFor(group)
    const side = attacker === BLACK ? 1 : -1
    const around = field.region.flatMap((point) => Array.from(STEPS.subarray(0, 4), (step) => point + step))
    const walls = around.filter((point) => field.cells[point] === attacker && !field.inside[point])
    return Math.min(1, ...walls.map((wall) => side * ownerOfChain(this.board, owners, wall)))
  }

  private fightFor({ stones, free, outside }: Enclosure): Fight {
    return fightFor(this.board, stones, [...stones, ...free, ...outside])
  }

  private isTaken(toMove: number): boolean | undefined {
    const taken = this.solver.takes(toMove, Math.min(MOST_TRIED, this.left))
    this.left -= this.solver.nodes
    return taken
  }
}
