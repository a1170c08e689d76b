import type { BoardPosition } from '../go/board-position.ts'
import type { RecordMove } from '../go/game-record.ts'
import { isSamePlace, numberedPoint, pointDistance } from '../go/stone.ts'
import type { EngineAnalysis, Line, Outlook } from './analysis.ts'
import { gradeOf, isMistake, lossesBetween } from './judged-move.ts'
import { isReliable, lostElsewhere } from './key-move.ts'
import { leadFor } from './review-formulas.ts'

/** So many other moves are tried. */
const mostTried = 2
/** Before one alone is said to work, every other move around it gets a glance, and it gets a closer look itself. */
const onlyVisits = { others: 8, itself: 300 }
/** What else works lies so close to it. */
const around = 5

/**
 * What there was to play instead of a mistake, best first. A search has hardly a guess of moves that it doesn't like, and
 * promises of a pass what another move brings. So `follow` looks at what comes after them where a review would build on that:
 * where the engine itself would have passed, or made the mistake, and where one move alone seems to work. If nothing turns out
 * to be better, the move that was played comes first, and nobody is to blame.
 */
export async function thinkAgain(
  board: BoardPosition,
  { color, point }: RecordMove,
  before: EngineAnalysis,
  after: Outlook,
  follow: (instead: RecordMove, visits?: number) => Promise<EngineAnalysis | undefined>,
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
  const byLead = (a: Line, b: Line) => leadOf(b) - leadOf(a)
  const isPlayed = ({ points }: Line) => isSamePlace(points[0], point)
  const stones = others.filter((line) => line.points[0] && !isPlayed(line))
  const rivals = stones.filter(isReliable).sort(byLead).slice(0, mostTried)
  const isFarAhead = (best: Outlook, others: readonly Outlook[]) =>
    others.every((other) => leadOf(best) - leadOf(other) >= lostElsewhere)
  const isOnly = isFarAhead(first, [after, ...rivals])
  const isOwn = isPlayed(first)
  if (!isOwn && !isPass && !isOnly) return moves
  const look = async (lines: readonly Pick<Line, 'points'>[], visits?: number) => {
    const seen: Line[] = []
    for (const { points } of lines) {
      const found = await follow({ color, point: points[0] }, visits)
      const line = points[1] ? points : [points[0], ...(found?.moves[0]?.points ?? [])]
      if (found) seen.push({ ...outlookOf(found), points: line, visits: found.visits })
    }
    return seen.sort(byLead)
  }
  let tried = await look(isOwn ? stones.slice(0, mostTried) : [first, ...rivals])
  const [only, ...lesser] = tried
  const place = only?.points[0]
  if (place && isFarAhead(only, [after, ...lesser])) {
    const known = [point, ...tried.map(({ points }) => points[0])]
    const others = Array.from({ length: board.size ** 2 }, (_, number) => numberedPoint(number, board.size))
      .filter((other) => pointDistance(other, place) <= around && !known.some((point) => isSamePlace(point, other)))
      .filter(({ column, row }) => !board.checkMoveLegality(column, row, color))
      .map((other) => ({ points: [other] }))
    // A glance doesn't tell how the game goes on.
    const likeliest = (await look(others, onlyVisits.others))
      .slice(0, mostTried)
      .map(({ points }) => ({ points: points.slice(0, 1) }))
    tried = [...(await look([only], onlyVisits.itself)), ...lesser, ...(await look(likeliest))].sort(byLead)
  }
  const [best] = tried
  if (!best) return moves
  const played = { ...outlookOf(after), points: [point], visits: before.visits }
  return isBetter(best) ? [...tried, played] : [played, ...tried]
}

const outlookOf = ({ winrateBlack, scoreLeadBlack }: Outlook): Outlook => ({ winrateBlack, scoreLeadBlack })
