import type { GamePosition } from '../go/game-position.ts'
import type { GameRecord } from '../go/game-record.ts'
import { type BoardPoint, opponentOf, pointNumber } from '../go/stone.ts'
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

/** So surely must stones belong to a side both times, from 0 to 1. */
const sure = 0.65

/** Asks the engine whose stones live after a mistake, and after the better move; nothing when it can't say. */
export async function fatesOf(
  table: Pick<EngineTable, 'ask'>,
  record: GameRecord,
  { stones }: GamePosition,
  move: JudgedMove,
): Promise<Fates | undefined> {
  const { moveNumber, color, point } = move
  const better = betterLines(move)[0]?.points[0]
  if (!better) return undefined
  const before = record.moves.slice(0, moveNumber - 1)
  const ownersAfter = (point: BoardPoint | undefined) =>
    table.ask({ ...record, moves: [...before, { color, point }] }, (engine) => engine.ownership(opponentOf(color)))
  const now = await ownersAfter(point)
  const instead = now && (await ownersAfter(better))
  if (!instead) return undefined
  const hasChanged = (stone: BoardPoint) => {
    const [was, is] = [instead, now].map(({ values }) => leadFor(color, values[pointNumber(stone, record.size)]!))
    return was! > sure && is! < -sure
  }
  return {
    lost: stones.filter((stone) => stone.color === color && hasChanged(stone)),
    spared: stones.filter((stone) => stone.color !== color && hasChanged(stone)),
  }
}
