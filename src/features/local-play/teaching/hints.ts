import type { Line } from '#core/engine/analysis.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import type { StoneColor } from '#core/go/stone.ts'

const visits = 160
const mostCandidates = 3
/** So many points less than the best move are no advice any more. */
const worthLess = 5

/** Good moves for the player, best first; none that the rules refuse. */
export async function findHints(
  table: EngineTable,
  { record, board }: LocalGame,
  player: StoneColor,
): Promise<readonly Line[]> {
  const analysis = await table.ask(record, (engine) => engine.analyse(player, visits, mostCandidates))
  const [best, ...others] = analysis?.moves ?? []
  if (!best) return []
  const isGood = ({ scoreLeadBlack = 0 }: Line) =>
    leadFor(player, (best.scoreLeadBlack ?? 0) - scoreLeadBlack) < worthLess
  return [best, ...others.filter(isGood)]
    .filter(({ points: [point] }) => !point || !board.checkMoveLegality(point.column, point.row, player))
    .slice(0, mostCandidates)
}
