import type { BoardPosition } from '../go/board-position.ts'
import type { RecordMove } from '../go/game-record.ts'
import { isSamePlace, numberedPoint, pointDistance, type StoneColor } from '../go/stone.ts'
import type { EngineAnalysis, Line, Outlook } from './analysis.ts'
import { gradeOf, isMistake, isWellSeen, lossesBetween } from './judged-move.ts'
import { isReliable, lostElsewhere } from './key-move.ts'
import { isOpen, leadFor } from './review-formulas.ts'

/** So many other moves are tried. */
const mostTried = 2
/** Before one alone is said to work, every other move around it gets a glance, and it gets a closer look itself. */
const onlyVisits = { others: 8, itself: 300 }
/** What else works lies so close to it. */
const around = 5
/** In a decided game each likely move gets a glance, and so many a closer look. */
const decided = { glance: 10, most: 3, closer: 50 }

/** Looks at what comes after a move that was not played, with so much more komi; nothing when the engine can't. */
export type Follow = (instead: RecordMove, visits?: number, moreKomi?: number) => Promise<EngineAnalysis | undefined>

/** These moves, each judged by what follows it, best first. */
export async function weigh(
  color: StoneColor,
  moves: readonly Pick<Line, 'points' | 'winrateBlack'>[],
  follow: Follow,
  visits?: number,
  moreKomi = 0,
): Promise<Line[]> {
  const lines: Line[] = []
  for (const { points, winrateBlack } of moves) {
    const [point] = points
    const found = await follow({ color, point }, visits, moreKomi)
    if (!found) continue
    lines.push({
      // With another komi the chances are others.
      winrateBlack: moreKomi ? winrateBlack : found.winrateBlack,
      scoreLeadBlack: (found.scoreLeadBlack ?? 0) + moreKomi,
      points: [point, ...(found.moves[0]?.points ?? [])],
      visits: found.visits,
    })
  }
  return lines.sort(byLead(color))
}

const byLead =
  (color: StoneColor) =>
  ({ scoreLeadBlack: a = 0 }: Outlook, { scoreLeadBlack: b = 0 }: Outlook) =>
    leadFor(color, b) - leadFor(color, a)

/** The same in a decided game, where a search cares little for points: the likeliest are judged as if it were even. */
export async function weighDecided(
  color: StoneColor,
  moves: readonly Line[],
  { scoreLeadBlack }: Outlook,
  follow: Follow,
): Promise<Line[]> {
  const glanced = await weigh(color, moves, follow, decided.glance)
  return weigh(color, glanced.slice(0, decided.most), follow, decided.closer, scoreLeadBlack)
}

/**
 * What there was to play instead of a mistake, best first. A search has hardly a guess of moves that it doesn't like, and
 * promises of a pass what another move brings. So `follow` looks at what comes after them where a review would build on that:
 * where the engine itself would have passed, or made the mistake, where one move alone seems to work, and where the game is
 * decided. If nothing turns out to be better, the move that was played comes first, and nobody is to blame.
 */
export async function thinkAgain(
  board: BoardPosition,
  { color, point }: RecordMove,
  before: EngineAnalysis,
  after: Outlook,
  follow: Follow,
): Promise<readonly Line[]> {
  const { moves } = before
  const [first, ...others] = moves
  if (!first) return moves
  const isPass = !first.points[0]
  const isBetter = (instead: Outlook) => {
    const { winrateLoss = 0, scoreLoss } = lossesBetween(color, instead, after)
    const grade = gradeOf(board.size, winrateLoss, scoreLoss)
    return isPass ? grade !== 'good' : isMistake({ grade })
  }
  if (!isBetter(before)) return moves
  const leadOf = ({ scoreLeadBlack = 0 }: Outlook) => leadFor(color, scoreLeadBlack)
  const isPlayed = ({ points }: Line) => isSamePlace(points[0], point)
  const stones = others.filter((line) => line.points[0] && !isPlayed(line))
  const rivals = stones.filter(isReliable).sort(byLead(color)).slice(0, mostTried)
  const isFarAhead = (best: Outlook, others: readonly Outlook[]) =>
    others.every((other) => leadOf(best) - leadOf(other) >= lostElsewhere)
  const isOnly = isFarAhead(first, [after, ...rivals])
  const isOwn = isPlayed(first)
  // A closer look may have weighed them already.
  const isDecided = !isOpen(board.size, before) && !moves.every(isWellSeen)
  if (!isOwn && !isPass && !isOnly && !isDecided) return moves
  let tried = isDecided
    ? await weighDecided(color, isOwn ? stones : [first, ...stones], before, follow)
    : await weigh(color, isOwn ? stones.slice(0, mostTried) : [first, ...rivals], follow)
  const [only, ...lesser] = tried
  const place = only?.points[0]
  if (place && isFarAhead(only, [after, ...lesser])) {
    const known = [point, ...tried.map(({ points }) => points[0])]
    const others = Array.from({ length: board.size ** 2 }, (_, number) => numberedPoint(number, board.size))
      .filter((other) => pointDistance(other, place) <= around && !known.some((point) => isSamePlace(point, other)))
      .filter(({ column, row }) => !board.checkMoveLegality(column, row, color))
      .map((other) => ({ points: [other] }))
    const likeliest = (await weigh(color, others, follow, onlyVisits.others)).slice(0, mostTried)
    const itself = await weigh(color, [only], follow, onlyVisits.itself)
    tried = [...itself, ...lesser, ...(await weigh(color, likeliest, follow))].sort(byLead(color))
  }
  const [best] = tried
  if (!best) return moves
  const played = { ...outlookOf(after), points: [point], visits: before.visits }
  return isBetter(best) ? [...tried, played] : [played, ...tried]
}

const outlookOf = ({ winrateBlack, scoreLeadBlack }: Outlook): Outlook => ({ winrateBlack, scoreLeadBlack })
