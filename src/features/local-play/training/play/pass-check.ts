import type { EngineAnalysis, Line } from '#core/engine/analysis.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import { boardGroups } from '#core/go/board-groups.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, type StoneColor, samePoint } from '#core/go/stone.ts'

/** What speaks against passing now. */
export type TrainingPassReason = 'ownAtari' | 'canCapture' | 'ko' | 'movesLeft'

export interface PassWarning {
  readonly reasons: readonly TrainingPassReason[]
  /** Where there is still something to gain. */
  readonly suggestion?: BoardPoint | undefined
}

type Moment = Pick<LocalGame, 'board' | 'lastMove'>

/** What to ask somebody who passes here, if anything; without an analysis only the board speaks. */
export function questionPass(
  moment: Moment,
  color: StoneColor,
  analysis: EngineAnalysis | undefined,
): PassWarning | undefined {
  const suggestion = analysis && bestPointOverPass(analysis.moves, color, moment.board.size)
  const seen = listPassReasons(moment, color)
  const reasons = suggestion ? [...seen, 'movesLeft' as const] : seen
  return reasons.length ? { reasons, suggestion } : undefined
}

/** The reasons that the board itself shows, without any reading. */
function listPassReasons({ board, lastMove }: Moment, color: StoneColor): TrainingPassReason[] {
  const groups = boardGroups(board)
  const inAtari = groups.filter(({ liberties }) => liberties.length === 1)
  const canCapture = inAtari.some(
    ({ color: owner, liberties: [last] }) =>
      owner !== color && board.checkMoveLegality(last!.column, last!.row, color) === undefined,
  )
  const point = lastMove?.color === color ? undefined : lastMove?.point
  const [taken, ...more] = lastMove?.captured ?? []
  const isKo =
    point !== undefined &&
    taken !== undefined &&
    more.length === 0 &&
    inAtari.some(
      ({ stones, liberties }) => stones.length === 1 && samePoint(stones[0]!, point) && samePoint(liberties[0]!, taken),
    )
  return [
    ...(inAtari.some((group) => group.color === color) ? (['ownAtari'] as const) : []),
    ...(canCapture ? (['canCapture'] as const) : []),
    ...(isKo ? (['ko'] as const) : []),
  ]
}

/** So much thought goes into whether there is anything left. */
export const passVisits = 32

/** The engine's best move, when it gains enough against a pass. */
export function bestPointOverPass(
  candidates: readonly Line[],
  color: StoneColor,
  boardSize: number,
): BoardPoint | undefined {
  const [best] = candidates
  const point = best?.points[0]
  const pass = candidates.find(({ points }) => !points[0])
  if (!point || best.scoreLeadBlack === undefined || pass?.scoreLeadBlack === undefined) return point
  const gain = leadFor(color, best.scoreLeadBlack) - leadFor(color, pass.scoreLeadBlack)
  return gain >= (boardSize < 13 ? 0.5 : 1) ? point : undefined
}
