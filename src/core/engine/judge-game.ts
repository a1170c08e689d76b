import type { GameRecord } from '../go/game-record.ts'
import { opponentOf } from '../go/stone.ts'
import type { EngineAnalysis } from './analysis.ts'
import { type JudgedGame, type JudgedMove, judgeMove } from './judged-move.ts'
import type { EngineTable } from './table.ts'

type Table = Pick<EngineTable, 'ask'>

/** So many moves are told of each position. */
const candidates = 8

/** What the engine thinks of the position after so many moves, for the side to move; a quick look unless told otherwise. */
export function lookAt(
  table: Table,
  record: GameRecord,
  moveNumber: number,
  visits?: number,
): Promise<EngineAnalysis | undefined> {
  const moves = record.moves.slice(0, moveNumber)
  const last = moves.at(-1)
  const color = last ? opponentOf(last.color) : record.firstPlayer
  return table.ask({ ...record, moves }, (engine) => engine.analyse(color, visits ?? engine.quickVisits, candidates))
}

/** Looks at each position once; nothing when the engine can't, or nobody wants to know any more. */
export async function judgeGame(
  table: Table,
  record: GameRecord,
  onMove: (moveNumber: number) => void = () => {},
): Promise<JudgedGame | undefined> {
  let before = await lookAt(table, record, 0)
  if (!before) return undefined
  const winRates = [before.winrateBlack ?? 0.5]
  const moves: JudgedMove[] = []
  for (const [index, move] of record.moves.entries()) {
    const moveNumber = index + 1
    const after = await lookAt(table, record, moveNumber)
    if (!after) return undefined
    const judged = judgeMove(record.size, moveNumber, move, before, after)
    moves.push(judged)
    winRates.push(judged.after.winrateBlack!)
    before = after
    onMove(moveNumber)
  }
  return { winRates, moves }
}

const closeVisits = 200

/** Judges one move again, after a closer look at it; nothing when the engine can't. */
export async function judgeClosely(
  table: Table,
  record: GameRecord,
  moveNumber: number,
): Promise<JudgedMove | undefined> {
  const before = await lookAt(table, record, moveNumber - 1, closeVisits)
  const after = before && (await lookAt(table, record, moveNumber, closeVisits))
  if (!before || !after) return undefined
  return { ...judgeMove(record.size, moveNumber, record.moves[moveNumber - 1]!, before, after), rechecked: true }
}
