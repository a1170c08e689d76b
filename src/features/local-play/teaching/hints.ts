import type { Line } from '#core/engine/analysis.ts'
import { lookAt } from '#core/engine/judge-game.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import type { StoneColor } from '#core/go/stone.ts'

const visits = 160
const mostCandidates = 3
/** So many points less than the best move are no advice any more. */
const worthLess = 5

/** Good moves for the player, best first; none that the rules refuse. Once they are not wanted any more it looks no further. */
export async function findHints(
  table: EngineTable,
  { record, board }: LocalGame,
  player: StoneColor,
  signal: AbortSignal,
): Promise<readonly Line[]> {
  // The engine may be busy with something else until then.
  const analysis = await table.ask(record, async (engine) =>
    signal.aborted ? undefined : engine.analyse(player, visits, mostCandidates),
  )
  const [best, ...others] = (analysis?.moves ?? [])
    .filter(({ points: [point] }) => !point || !board.checkMoveLegality(point.column, point.row, player))
    .slice(0, mostCandidates)
  if (!best) return []
  const good = [best]
  // The engine names as many moves as it is asked for, and has hardly a guess of the others: what follows them tells.
  for (const line of others) {
    if (signal.aborted) break
    const moves = [...record.moves, { color: player, point: line.points[0] }]
    const { scoreLeadBlack = 0 } = (await lookAt(table, { ...record, moves }, moves.length)) ?? line
    if (leadFor(player, (best.scoreLeadBlack ?? 0) - scoreLeadBlack) < worthLess) good.push(line)
  }
  return good
}
