import { type Fates, groupAmong } from '#core/engine/fates.ts'
import { exposuresOf, type KeyMoveDetail, type ReviewKeyPoint } from '#core/engine/key-move.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import { type BoardPoint, isSamePlace, type StoneColor, samePoint } from '#core/go/stone.ts'
import { type Reason, reasonsOnBoard } from '#core/position-features/reasons.ts'
import { gainsOf, putInAtari } from '../why.ts'

/** A mistake that one of several moves would have spared. */
export interface Missed {
  /** Before it. */
  readonly position: GamePosition
  readonly color: StoneColor
  readonly point?: BoardPoint | undefined
  readonly better: BoardPoint
  /** In points. */
  readonly cost: number
  readonly kind: KeyMoveDetail['kind']
  readonly fates?: Fates | undefined
}

/** Reading ahead sees the stones alone, the engine what becomes of them: where it has looked, both must agree. */
const decidedBy: Readonly<Record<string, (fates: Fates) => readonly BoardPoint[]>> = {
  OWN_GROUP_DIES: ({ lost }) => lost,
  SHORT_LIBERTY_GROUP: ({ lost }) => lost,
  BEST_RESCUES: ({ lost }) => lost,
  MISSED_KILL: ({ spared }) => spared,
  BEST_ATARI: ({ spared }) => spared,
}

/** What the coach can give as reasons, the plainest first. */
export function keyPointsOf(missed: Missed): readonly ReviewKeyPoint[] {
  return reasonsOf(missed).flatMap(({ code, stones, libertyCount }) =>
    exposuresOf(code).map((exposure) => ({
      code,
      exposure,
      stones,
      stoneCount: stones.length,
      libertyCount,
    })),
  )
}

function reasonsOf({ position, color, point, better, cost, kind, fates }: Missed): readonly Reason[] {
  const { board, before } = position
  const about = (code: string, stones: readonly BoardPoint[]): readonly Reason[] =>
    stones.length ? [{ code, stones }] : []
  const { saved, taken } = gainsOf(better, { color, point }, board)
  const endangered = putInAtari(board, color, point).filter(({ column, row }) => board.stoneAt(column, row))
  const read = reasonsOnBoard({ board, earlier: before?.before?.board, color, played: point, better, cost }).filter(
    ({ code, stones }) =>
      !fates || !(code in decidedBy) || decidedBy[code]!(fates).some((stone) => samePoint(stone, stones[0]!)),
  )
  const isKo = read.some(({ code }) => code === 'TACTIC_KO')
  const all = [
    ...about('OWN_IN_ATARI', saved),
    ...(isKo ? [] : about('BEST_CAPTURES', taken)),
    ...about('OWN_ATARI_AFTER', endangered),
    ...about('OWN_GROUP_DIES', groupAmong(fates?.lost ?? [])),
    ...about('MISSED_KILL', groupAmong(fates?.spared ?? [])),
    ...read,
    ...(kind === 'missedUrgent' ? [{ code: 'REPEAT_URGENT', stones: [] }] : []),
  ]
  return all.filter(({ code }, index) => all.findIndex((reason) => reason.code === code) === index)
}

/** What still holds of them on a board where the player has tried another move. */
export function stillTrue(keyPoints: readonly ReviewKeyPoint[], missed: Missed, tried: BoardPoint) {
  if (isSamePlace(missed.point, tried)) return keyPoints
  const now = keyPointsOf({ ...missed, point: tried })
  const isTouched = ({ column, row }: BoardPoint) => Math.abs(column - tried.column) + Math.abs(row - tried.row) < 2
  return keyPoints.filter(({ code, stones }) => now.some((point) => point.code === code) && !stones.some(isTouched))
}
