import type { Line } from '#core/engine/analysis.ts'
import type { CoachEngineDriver } from '#core/engine/coach-engine-driver.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import type { TeachingRecord } from './teaching-record.ts'

const visits = 160
const mostCandidates = 3
/** So many points less than the best move are no advice any more. */
const worthLess = 5

/** Good moves for the player, best first; none that the rules refuse. */
export async function findHints(
  engine: Pick<CoachEngineDriver, 'analyse'>,
  { settings, moves, board }: LocalGame,
  { playerColor, level }: TeachingRecord,
): Promise<readonly Line[]> {
  const analysis = await engine.analyse(playerColor, level, settings, moves, visits, { moves: mostCandidates })
  const [best, ...others] = analysis?.moves ?? []
  if (!best) return []
  // The engine names as many moves as it is asked for, also where only one will do.
  const isGood = ({ visits, scoreLeadBlack = 0 }: Line) =>
    visits >= best.visits / 10 && leadFor(playerColor, (best.scoreLeadBlack ?? 0) - scoreLeadBlack) < worthLess
  return [best, ...others.filter(isGood)]
    .filter(({ points: [point] }) => !point || !board.checkMoveLegality(point.column, point.row, playerColor))
    .slice(0, mostCandidates)
}
