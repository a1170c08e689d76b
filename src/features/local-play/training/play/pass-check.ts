import { leadFor } from '#core/engine/review-formulas.ts'
import { boardGroups } from '#core/go/board-groups.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, type StoneColor, samePoint } from '#core/go/stone.ts'
import { type AnalysisCandidate, isPass } from '../data/analysis.ts'

/** What speaks against passing now. */
export type TrainingPassReason = 'ownAtari' | 'canCapture' | 'ko' | 'movesLeft'

export interface PassWarning {
  readonly reasons: readonly TrainingPassReason[]
  /** Where there is still something to gain. */
  readonly suggestion?: BoardPoint | undefined
}

/** The reasons that the board itself shows, without any reading. */
export function listPassReasons(
  { board, lastMove }: Pick<LocalGame, 'board' | 'lastMove'>,
  color: StoneColor,
): TrainingPassReason[] {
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

/** The engine's best move, when it gains enough against a pass. */
export function bestPointOverPass(
  candidates: readonly AnalysisCandidate[],
  color: StoneColor,
  boardSize: number,
): BoardPoint | undefined {
  const [best] = candidates
  if (!best || isPass(best)) return undefined
  const pass = candidates.find(isPass)
  const point = { column: best.column, row: best.row }
  if (!pass || best.scoreLead === undefined || pass.scoreLead === undefined) return point
  const gain = leadFor(color, best.scoreLead) - leadFor(color, pass.scoreLead)
  return gain >= (boardSize < 13 ? 0.5 : 1) ? point : undefined
}
