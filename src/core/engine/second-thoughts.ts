import type { RecordMove } from '../go/game-record.ts'
import { isSamePlace } from '../go/stone.ts'
import type { EngineAnalysis, Line, Outlook } from './analysis.ts'
import { gradeOf, isMistake, lossesBetween } from './judged-move.ts'
import { isReliable, lostElsewhere } from './key-move.ts'
import { leadFor } from './review-formulas.ts'

/** So many other moves are tried. */
const mostTried = 2

/**
 * What there was to play instead of a mistake, best first. A search has hardly a guess of moves that it doesn't like, and
 * promises of a pass what another move brings. So `follow` looks at what comes after them where a review would build on that:
 * where the engine itself would have passed, or made the mistake, and where one move alone seems to work. If nothing turns out
 * to be better, the move that was played comes first, and nobody is to blame.
 */
export async function thinkAgain(
  boardSize: number,
  { color, point }: RecordMove,
  before: EngineAnalysis,
  after: Outlook,
  follow: (instead: RecordMove) => Promise<EngineAnalysis | undefined>,
): Promise<readonly Line[]> {
  const { moves } = before
  const [first, ...others] = moves
  if (!first) return moves
  const isPass = !first.points[0]
  const isBetter = (instead: Outlook) => {
    const { winrateLoss = 0, scoreLoss } = lossesBetween(color, instead, after)
    const grade = gradeOf(boardSize, winrateLoss, scoreLoss)
    return isPass ? grade !== 'good' : isMistake({ grade })
  }
  if (!isBetter(before)) return moves
  const leadOf = ({ scoreLeadBlack = 0 }: Outlook) => leadFor(color, scoreLeadBlack)
  const byLead = (a: Line, b: Line) => leadOf(b) - leadOf(a)
  const isPlayed = ({ points }: Line) => isSamePlace(points[0], point)
  const stones = others.filter((line) => line.points[0] && !isPlayed(line))
  const rivals = stones.filter(isReliable).sort(byLead).slice(0, mostTried)
  const isOnly = [after, ...rivals].every((other) => leadOf(first) - leadOf(other) >= lostElsewhere)
  const isOwn = isPlayed(first)
  if (!isOwn && !isPass && !isOnly) return moves
  const tried: Line[] = []
  for (const { points } of isOwn ? stones.slice(0, mostTried) : [first, ...rivals]) {
    const found = await follow({ color, point: points[0] })
    if (found) tried.push({ ...outlookOf(found), points, visits: found.visits })
  }
  const [best] = tried.sort(byLead)
  if (!best) return moves
  const played = { ...outlookOf(after), points: [point], visits: before.visits }
  return isBetter(best) ? [...tried, played] : [played, ...tried]
}

const outlookOf = ({ winrateBlack, scoreLeadBlack }: Outlook): Outlook => ({ winrateBlack, scoreLeadBlack })
