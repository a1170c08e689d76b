import type { GamePosition } from '../go/game-position.ts'
import type { GameRecord } from '../go/game-record.ts'
import { type BoardPoint, opponentOf, pointNumber } from '../go/stone.ts'
import type { Line } from './analysis.ts'
import { betterLines, type JudgedMove } from './judged-move.ts'
import { leadFor } from './review-formulas.ts'
import type { EngineTable } from './table.ts'

/** The stones whose life a mistake has decided. */
export interface Fates {
  /** The mover's own: dead now, and alive after the better move. */
  readonly lost: readonly BoardPoint[]
  /** The opponent's: alive now, and dead after the better move. */
  readonly spared: readonly BoardPoint[]
}

/** So surely must stones belong to a side each time, from 0 to 1. */
const sure = 0.65

/**
 * Asks the engine whose stones live after a mistake, and after the better move; where that differs, once more after the
 * best answer to either. Nothing when it can't say.
 */
export async function fatesOf(
  table: Pick<EngineTable, 'ask'>,
  record: GameRecord,
  { stones }: GamePosition,
  move: JudgedMove,
): Promise<Fates | undefined> {
  const { moveNumber, color, point, punishment } = move
  const [better] = betterLines(move)
  if (!better?.points[0]) return undefined
  const before = record.moves.slice(0, moveNumber - 1)
  const ownersAfter = async (line: Line['points']) => {
    const played = line.map((point, index) => ({ color: index % 2 ? opponentOf(color) : color, point }))
    const toPlay = opponentOf(played.at(-1)!.color)
    const moves = [...before, ...played]
    return (await table.ask({ ...record, moves }, (engine) => engine.ownership(toPlay)))?.values
  }
  let changed = stones
  for (const length of [1, 2]) {
    const now = await ownersAfter([point, ...punishment].slice(0, length))
    const instead = now && (await ownersAfter(better.points.slice(0, length)))
    if (!instead) return undefined
    const ownerIn = (values: readonly number[], stone: BoardPoint) =>
      leadFor(color, values[pointNumber(stone, record.size)]!)
    changed = changed.filter((stone) => ownerIn(instead, stone) > sure && ownerIn(now, stone) < -sure)
    if (!changed.length) break
  }
  return {
    lost: changed.filter((stone) => stone.color === color),
    spared: changed.filter((stone) => stone.color !== color),
  }
}
