import { fatesOf, groupAmong, leastForGroup } from '#core/engine/fates.ts'
import { mostStops } from '#core/engine/judged-move.ts'
import { exposuresOf } from '#core/engine/key-move.ts'
import type { ReplayedGame } from '#core/go/game-replay.ts'
import { type BoardPoint, isSamePlace } from '#core/go/stone.ts'
import type { judgeMove } from './review.ts'

type KeyMove = ReturnType<typeof judgeMove>

const pointOf = ({ row, col }: Pick<KeyMove, 'row' | 'col'>): BoardPoint | undefined =>
  row === null || col === null ? undefined : { column: col, row }

/** Adds the reasons that it takes an engine to see: groups that have died, or have lived, by the worst mistakes. */
export async function withKeyPoints(
  { positions }: ReplayedGame,
  keyMoves: readonly KeyMove[],
  findOwners: Parameters<typeof fatesOf>[3],
) {
  const worst = ['B', 'W'].flatMap((side) =>
    keyMoves
      .filter(({ color, scoreLoss }) => color === side && (scoreLoss ?? 0) >= leastForGroup)
      .sort((a, b) => b.scoreLoss! - a.scoreLoss!)
      .slice(0, mostStops),
  )
  const told: object[] = []
  for (const keyMove of keyMoves) {
    const played = pointOf(keyMove)
    const better = keyMove.candidates.find((candidate) => !isSamePlace(pointOf(candidate), played))
    const fates =
      better && worst.includes(keyMove)
        ? await fatesOf(
            positions[keyMove.moveNumber - 1]!,
            [played, ...keyMove.punishLine.map(pointOf)],
            better.pv.map(pointOf),
            findOwners,
          )
        : undefined
    const reasons = { OWN_GROUP_DIES: fates?.lost ?? [], MISSED_KILL: fates?.spared ?? [] }
    const keyPoints = Object.entries(reasons).flatMap(([code, stones]) => {
      const group = groupAmong(stones).map(({ column, row }) => ({ row, col: column }))
      if (!group.length) return []
      return exposuresOf(code).map((exposure) => ({
        code,
        exposure,
        evidence: 'SEARCH',
        stones: group,
        count: group.length,
      }))
    })
    told.push({ ...keyMove, keyPoints })
  }
  return told
}
