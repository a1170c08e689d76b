import type { PositionEstimate } from '#core/engine/estimate/position-estimate.ts'
import type { AppLocalizations } from '#core/l10n/table.ts'

const evenBelow = 0.05
const roundingError = 1e-9

/** Who leads, and by how much. */
export function estimateLeadText(
  { lead, blackScore, whiteScore }: Pick<PositionEstimate, 'lead' | 'blackScore' | 'whiteScore'>,
  texts: AppLocalizations,
): string {
  const margin = lead ?? blackScore - whiteScore
  if (Math.abs(margin) < (lead === undefined ? roundingError : evenBelow)) return texts.evenPosition
  return texts.aiExpectsXToLeadBy(margin > 0 ? texts.black : texts.white, Math.abs(margin).toFixed(1))
}
