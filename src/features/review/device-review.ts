import type { EngineAnalysis, Outlook } from '#core/engine/analysis.ts'
import { fatesOf, leastForGroup } from '#core/engine/fates.ts'
import { lookAt, reviewClosely } from '#core/engine/judge-game.ts'
import {
  betterLines,
  type JudgedMove,
  judgeMove,
  mostStops,
  suspectsAmong,
  worstMistakes,
} from '#core/engine/judged-move.ts'
import { isOpen } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { GamePosition } from '#core/go/game-position.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import { handicapPoints, handicapPointsBySize } from '#core/go/handicap.ts'
import { pointNumber, type StoneColor } from '#core/go/stone.ts'
import { type PlayedGame, type ReviewAnalysis, reviewOf, type Swing } from './analysis.ts'

/** More positions are only looked at where the game turns. */
const mostPositions = 200
/** A turn between two positions that lie further apart than a move. */
const swingOfWinrate = 0.03
const swingOfPoints = 3
/**
 * So many of the worst moves are looked at again, after the one that lost the game the player's own first. Those of a decided
 * game follow until there are as many again: what a first look finds better there is often bad itself.
 */
const closerLooks = 8

/** A game that the engine's board can't set up. */
class UnknownSetup extends Error {
  override name = 'UnknownSetup'
  override message = 'Arbitrary SGF setup stones cannot be reconstructed safely'
}

interface Watching {
  /** From 0 to 1. */
  readonly onProgress: (share: number) => void
  readonly isWanted: () => boolean
  /** Somebody has seen enough: what was found until now is told. */
  readonly isStopped?: () => boolean
}

/**
 * Reviews a game with the engine of this device: first as a whole, then its worst moves once more. Nothing when nobody
 * wants to know any more. A position that the engine fails at is left out.
 */
export async function reviewOnDevice(
  table: EngineTable,
  game: PlayedGame,
  { onProgress, isWanted, isStopped = () => false }: Watching,
): Promise<ReviewAnalysis | undefined> {
  const { record } = game
  if (!isHandicap(record)) throw new UnknownSetup()
  const total = record.moves.length
  const seen: (EngineAnalysis | undefined)[] = Array.from({ length: total + 1 }, () => undefined)
  const sampled = samplePositions(total)
  const look = async (moveNumber: number) => {
    seen[moveNumber] = await lookAt(table, record, moveNumber)
  }
  for (const [done, moveNumber] of sampled.entries()) {
    await look(moveNumber)
    if (!isWanted()) return undefined
    // No engine at all is no review without positions.
    if (!seen.some(Boolean)) throw table.failure ?? new Error('The engine has no answer')
    onProgress((0.8 * (done + 1)) / sampled.length)
    if (isStopped()) break
  }
  const goesOn = () => isWanted() && !isStopped()
  for (const { fromMove, toMove } of swingsIn(seen)) {
    for (let moveNumber = fromMove + 1; moveNumber < toMove && goesOn(); moveNumber++) await look(moveNumber)
  }
  const moves = record.moves.flatMap((move, index): JudgedMove | [] => {
    const [before, after] = [seen[index], seen[index + 1]]
    return before && after ? judgeMove(record.size, index + 1, move, before, after) : []
  })
  const isOwn = ({ color }: JudgedMove) => color === game.viewer
  const [worst, ...others] = suspectsAmong(record.size, moves)
  others.sort((a, b) => Number(isOwn(b)) - Number(isOwn(a)))
  const suspects = (worst ? [worst, ...others] : [])
    .filter(({ before }, index) => index < closerLooks || !isOpen(record.size, before))
    .slice(0, 2 * closerLooks)
  for (const [done, { moveNumber }] of suspects.entries()) {
    if (isStopped()) break
    const judged = await reviewClosely(table, record, moveNumber, goesOn)
    // What was broken off tells less than the first look.
    if (judged && !isStopped()) moves[moves.findIndex((move) => move.moveNumber === moveNumber)] = judged
    if (!isWanted()) return undefined
    onProgress(0.8 + (0.2 * (done + 1)) / suspects.length)
  }
  // The coach stops at these, and tells whose stones they have cost.
  const findOwners = async ({ moves, toPlay }: GamePosition) =>
    (await table.ask({ ...record, moves }, (engine) => engine.ownership(toPlay)))?.values
  const sides: readonly StoneColor[] = game.viewer ? [game.viewer] : ['black', 'white']
  for (const move of sides.flatMap((side) => worstMistakes(moves, side).slice(0, mostStops))) {
    if (isStopped()) break
    const [better] = betterLines(move)
    if (!better || (move.scoreLoss ?? 0) < leastForGroup) continue
    const before = game.positions[move.moveNumber - 1]!
    const fates = await fatesOf(before, [move.point, ...move.punishment], better.points, findOwners)
    moves[moves.indexOf(move)] = { ...move, fates }
    if (!isWanted()) return undefined
  }
  // The curve falls where a move is said to have cost something: it follows the closer look, too.
  const known: (Outlook | undefined)[] = [...seen]
  for (const { moveNumber, before, after, rechecked } of moves) {
    if (rechecked) [known[moveNumber - 1], known[moveNumber]] = [before, after]
  }
  const curve = known.map((found, moveNumber) =>
    found ? outlookOf(found) : sampled.includes(moveNumber) ? {} : undefined,
  )
  return isWanted() ? reviewOf(game, { by: 'device', curve, moves, swings: swingsIn(seen) }) : undefined
}

const outlookOf = ({ winrateBlack, scoreLeadBlack }: Outlook): Outlook => ({ winrateBlack, scoreLeadBlack })

/** The start, the end, and as many between them as there is time for. */
export function samplePositions(moveCount: number): number[] {
  const step = Math.max(1, Math.ceil(moveCount / (mostPositions - 2)))
  const positions = Array.from({ length: Math.ceil(moveCount / step) }, (_, index) => index * step)
  return [...positions, Math.max(moveCount, 0)]
}

function swingsIn(seen: readonly (EngineAnalysis | undefined)[]): Swing[] {
  const known = seen.flatMap((analysis, move) => (analysis ? { move, analysis } : []))
  return known.flatMap(({ move: toMove, analysis: to }, index) => {
    const from = known[index - 1]
    if (!from || toMove - from.move < 2) return []
    const differs = (a = 0, b = 0, limit: number) => Math.abs(a - b) >= limit
    const hasTurned =
      differs(from.analysis.winrateBlack, to.winrateBlack, swingOfWinrate) ||
      differs(from.analysis.scoreLeadBlack, to.scoreLeadBlack, swingOfPoints)
    return hasTurned ? { fromMove: from.move, toMove } : []
  })
}

/** Whether the first stones are those of a game with a coach, or of one in training or online. */
function isHandicap({ size, firstStones }: GameRecord): boolean {
  if (!firstStones.length) return true
  if (firstStones.some(({ color }) => color === 'white')) return false
  const namesOf = (points: readonly { column: number; row: number }[]) =>
    points
      .map((point) => pointNumber(point, size))
      .sort((a, b) => a - b)
      .join()
  const count = firstStones.length
  return [handicapPoints(size, count), handicapPointsBySize(size, count)].map(namesOf).includes(namesOf(firstStones))
}
