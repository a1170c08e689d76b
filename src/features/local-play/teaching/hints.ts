import type { Line, Outlook } from '#core/engine/analysis.ts'
import { leadFor } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { GameRecord } from '#core/go/game-record.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { opponentOf, type StoneColor } from '#core/go/stone.ts'

/**
 * A glance tells who is ahead; then the position is searched, and what follows each of its likeliest moves: longer where the
 * search would pass, for there they differ by little.
 */
const visits = { glance: 10, position: 95, move: 27, insteadOfPass: 60 }
const mostTried = 4
const mostShown = 3
/** What seems to be worth so many points less than the best move, at so short a look, may well be a mistake. */
const worthLess = 1.5
/** Once a game is over, a stone is worth as much as a pass: what looks tell of them differs by so much. */
const worthNothing = 0.2

/** Good moves for the player, best first; none that the rules refuse. Once they are not wanted any more it looks no further. */
export async function findHints(
  table: EngineTable,
  { record, board }: LocalGame,
  player: StoneColor,
  signal: AbortSignal,
): Promise<readonly Line[]> {
  // The engine may be busy with something else until then.
  const look = (game: GameRecord, color: StoneColor, visits: number) =>
    table.ask(game, async (engine) => (signal.aborted ? undefined : engine.analyse(color, visits, mostTried)))
  const now = await look(record, player, visits.glance)
  if (!now) return []
  // Who is far ahead wins with any move, and who is far behind with none: only an even game is played for every point.
  const even = { ...record, komi: record.komi + (now.scoreLeadBlack ?? 0) }
  const found = await look(even, player, visits.position)
  const lines = (found?.moves ?? []).filter(
    ({ points: [point] }) => !point || !board.checkMoveLegality(point.column, point.row, player),
  )
  const leadIn = ({ scoreLeadBlack = 0 }: Outlook) => leadFor(player, scoreLeadBlack)
  const wouldPass = lines[0] && !lines[0].points[0]
  const weighed: { readonly line: Line; readonly lead: number; readonly least: number }[] = []
  for (const line of lines) {
    const moves = [...record.moves, { color: player, point: line.points[0] }]
    const after = await look({ ...even, moves }, opponentOf(player), wouldPass ? visits.insteadOfPass : visits.move)
    if (!after) return []
    const [promised, found] = [leadIn(line), leadIn(after)]
    const ahead = wouldPass && line === lines[0] ? worthNothing : 0
    weighed.push({ line, lead: (promised + 2 * found) / 3 + ahead, least: Math.min(promised, found) })
  }
  const [best, ...others] = weighed.sort((a, b) => b.lead - a.lead)
  if (!best) return []
  const good = others.filter(({ least }) => best.lead - least < worthLess)
  return [best, ...good].slice(0, mostShown).map(({ line }) => line)
}
