import type { Board } from './board.ts'
import { BLACK, EDGE, EMPTY, STEPS } from './points.ts'
import { commonSolver, fightFor } from './solving/fight.ts'
import { listRegions } from './territory.ts'

/** With more room than this somebody makes two eyes. */
const LARGEST_FIGHT = 20

/** Only a chain with so few liberties can be afraid of taking another one. */
const FEW_LIBERTIES = 4

/** Positions that are tried before a group stays as it was seen. */
const MOST_TRIED = 20_000

/**
 * A map of owners takes groups for dead that live only because nobody can attack them. Tries out every dead group next to a
 * chain that could be taken itself, and gives it back its points when it can't be taken.
 */
export function reviveGroups(board: Board, owners: Float32Array): void {
  const regions = listRegions(board, owners)
  for (const { points, walls } of regions) {
    const target = points.filter((point) => board.stones[point] !== EMPTY && !walls.has(board.stones[point]!))
    if (walls.size !== 1 || target.length === 0 || points.length > LARGEST_FIGHT) continue
    const weak = listWeakWalls(board, points)
    if (weak.size === 0) continue
    // A chain that could be taken may find eyes elsewhere.
    const isWeak = (point: number) => board.stones[point] !== EMPTY && weak.has(board.chain[point]!)
    const isBeside = (point: number) => STEPS.subarray(0, 4).some((step) => isWeak(point + step))
    const fight = regions.filter((region) => region.points === points || region.points.some(isBeside))
    const field = fight.flatMap((region) => region.points)
    if (field.length > LARGEST_FIGHT || takes(board, field, target)) continue
    for (const point of points) owners[point] = ownerBetween(board, point)
  }
}

/** The chains around a region that have few liberties. */
function listWeakWalls(board: Board, region: readonly number[]): Set<number> {
  const weak = new Set<number>()
  for (const point of region) {
    for (const step of STEPS.subarray(0, 4)) {
      const next = point + step
      const stone = board.stones[next]!
      if (stone === EMPTY || stone === EDGE || region.includes(next) || weak.has(board.chain[next]!)) continue
      if (board.countLiberties(next, FEW_LIBERTIES) < FEW_LIBERTIES) weak.add(board.chain[next]!)
    }
  }
  return weak
}

function takes(board: Board, region: readonly number[], target: readonly number[]): boolean {
  const fight = fightFor(board, target, region)
  const solver = commonSolver()
  // Who has to win a ko for his life is not alive yet.
  solver.open(fight, fight.attacker)
  return solver.takes(fight.attacker, MOST_TRIED) !== false
}

/** A point belongs to the colour that stands on it, or on all sides of it. */
function ownerBetween(board: Board, point: number): number {
  const around = board.stones[point] === EMPTY ? [0, 1, 2, 3].map((step) => board.stones[point + STEPS[step]!]!) : []
  const colours = new Set([board.stones[point]!, ...around].filter((stone) => stone !== EMPTY && stone !== EDGE))
  if (colours.size !== 1) return 0
  return colours.has(BLACK) ? 1 : -1
}
