import type { EngineAnalysis } from '#core/engine/analysis.ts'
import { BoardPosition } from '#core/go/board-position.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor, samePoint } from '#core/go/stone.ts'
import { BLACK, columnOf, EMPTY, pointAt, rowOf, WHITE } from '#engine/points.ts'
import { forkedBy, takingMoves } from '#engine/solving/fork.ts'
import { fightOf, winsWith } from '#engine/solving/puzzle.ts'
import { Solver } from '#engine/solving/solver.ts'
import { setUp } from '../engine/position.ts'
import type { Region } from '../region.ts'
import type { ProblemBody } from './body.ts'
import { focusOf, playerColor, stonesOf } from './document.ts'
import { framed } from './frame.ts'
import { puzzleOf } from './stored.ts'

export interface Candidate extends BoardPoint {
  /** From 0 to 1. */
  readonly visitShare: number
  readonly variation: readonly Move[]
}

const visits = 200
const mostCandidates = 5
/** Who waits longer for a free engine is told that it is busy. */
const patienceMs = 15_000
/** Nobody tries out more, and each has to be played anew. */
const mostMoves = 300
/** What a short look at a fight may cost: some milliseconds. Longer ones are the engine's. */
const positionsToProve = 5000

let solver: Solver | undefined

/** The moves after which a fight is won for sure; nothing when that cannot be seen at a glance. */
function provenMoves(problem: ProblemBody, moves: readonly Move[]): BoardPoint[] {
  const puzzle = puzzleOf(problem)
  const fight = fightOf(puzzle)
  const { field } = fight
  const colorOf = (color: StoneColor) => (color === 'black' ? BLACK : WHITE)
  for (const { column, row, color } of moves) {
    const point = pointAt(column, row)
    if (!field.inside[point] || field.cells[point] !== EMPTY || !field.play(point, colorOf(color))) return []
  }
  const toPlay = moves.length % 2 === 0 ? puzzle.mover : 3 - puzzle.mover
  const boardPoint = (point: number): BoardPoint => ({ column: columnOf(point), row: rowOf(point) })
  if (problem.kind === 'fork') {
    if (moves.length === 0) return field.region.filter((point) => forkedBy(puzzle, point)).map(boardPoint)
    return toPlay === puzzle.mover ? takingMoves(field, puzzle.target, toPlay).map(boardPoint) : []
  }
  solver ??= new Solver(15)
  solver.open(fight, 3 - toPlay)
  const found: BoardPoint[] = []
  let left = positionsToProve
  for (const move of solver.listMoves(toPlay)) {
    if (move === field.ko) continue
    const wins = winsWith(solver, fight, toPlay, move, left)
    left -= solver.nodes
    if (wins === undefined || left <= 0) return []
    if (wins) found.push(boardPoint(move))
  }
  return found
}

/** What the engine would play in the fight, the best first; only the moves that win it for sure, where they are known. */
export async function candidatesFor(
  { engines }: Region,
  problem: ProblemBody,
  moves: readonly Move[],
  givenUp: AbortSignal,
) {
  const { size } = problem
  const toPlay = moves.length % 2 === 0 ? playerColor(problem) : opponentOf(playerColor(problem))
  const played = moves.map(({ color, ...point }) => ({ color, point }))
  const analysis = await engines.run(
    'help',
    async (engine) => {
      await setUp(engine, { size, rules: 'chinese', komi: 0, stones: framed(problem, moves), moves: played })
      return engine.analyse(toPlay, visits, { moves: size * size })
    },
    { signal: AbortSignal.any([AbortSignal.timeout(patienceMs), givenUp]) },
  )
  return { toPlay, candidates: rank(problem, analysis, toPlay, provenMoves(problem, moves)) }
}

function rank(
  problem: ProblemBody,
  { moves }: EngineAnalysis,
  toPlay: StoneColor,
  proven: readonly BoardPoint[],
): Candidate[] {
  const { top, left, bottom, right } = focusOf(problem)
  const inside = moves
    .map(({ x, y, visits, variation }) => ({ column: x, row: y, visits, variation }))
    .filter(({ column, row }) => column >= left && column <= right && row >= top && row <= bottom)
  const isProven = (point: BoardPoint) => proven.some((other) => samePoint(other, point))
  const unseen = proven
    .filter((point) => !inside.some((move) => samePoint(move, point)))
    .map((point) => ({ ...point, visits: 1, variation: [{ x: point.column, y: point.row }] }))
  const ranked = proven.length > 0 ? [...inside.filter(isProven), ...unseen] : inside
  const best = ranked.slice(0, mostCandidates)
  const total = best.reduce((sum, move) => sum + move.visits, 0) || 1
  return best.map(({ column, row, visits, variation }) => ({
    column,
    row,
    visitShare: visits / total,
    variation: variation.map(({ x, y }, index) => ({
      column: x,
      row: y,
      color: index % 2 === 0 ? toPlay : opponentOf(toPlay),
    })),
  }))
}

/** The moves with their colours, as far as the rules allow them; nothing when one is impossible. */
export function legalMoves(problem: ProblemBody, points: readonly BoardPoint[]): Move[] | undefined {
  if (points.length > mostMoves) return undefined
  const board = new BoardPosition(problem.size, { stones: stonesOf(problem), koRule: 'simple' })
  const first = playerColor(problem)
  const moves = points.map((point, index) => ({ ...point, color: index % 2 === 0 ? first : opponentOf(first) }))
  return moves.every(({ column, row, color }) => board.placeStoneCaptures(column, row, color)) ? moves : undefined
}
