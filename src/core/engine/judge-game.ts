import { positionsOf } from '../go/game-position.ts'
import type { GameRecord } from '../go/game-record.ts'
import { opponentOf, type StoneColor } from '../go/stone.ts'
import type { EngineAnalysis, Outlook } from './analysis.ts'
import { gradeOf, isBestMove, type JudgedGame, type JudgedMove, judgeMove, lossOf } from './judged-move.ts'
import { isOpen } from './review-formulas.ts'
import { type Follow, thinkAgain, weigh, weighDecided } from './second-thoughts.ts'
import type { EngineTable } from './table.ts'

type Table = Pick<EngineTable, 'ask'>

/** So many moves are told of each position, and of one that gets a closer look. */
const candidates = { usual: 8, close: 16 }

/** What the engine thinks of the position after so many moves, for the side to move; a quick look unless told otherwise. */
export function lookAt(
  table: Table,
  record: GameRecord,
  moveNumber: number,
  visits?: number,
  most = candidates.usual,
): Promise<EngineAnalysis | undefined> {
  const moves = record.moves.slice(0, moveNumber)
  const color = nextColor(record, moveNumber)
  return table.ask({ ...record, moves }, (engine) => engine.analyse(color, visits ?? engine.quickVisits, most))
}

function nextColor({ moves, firstPlayer }: GameRecord, moveNumber: number): StoneColor {
  const last = moves[moveNumber - 1]
  return last ? opponentOf(last.color) : firstPlayer
}

/** Looks at each position once; nothing when the engine can't, or nobody wants to know any more. */
export async function judgeGame(
  table: Table,
  record: GameRecord,
  onMove: (moveNumber: number) => void = () => {},
): Promise<JudgedGame | undefined> {
  let before = await lookAt(table, record, 0)
  if (!before) return undefined
  const winRates = [before.winrateBlack ?? 0.5]
  const moves: JudgedMove[] = []
  for (const [index, move] of record.moves.entries()) {
    const moveNumber = index + 1
    const after = await lookAt(table, record, moveNumber)
    if (!after) return undefined
    const judged = judgeMove(record.size, moveNumber, move, before, after)
    moves.push(judged)
    winRates.push(judged.after.winrateBlack!)
    before = after
    onMove(moveNumber)
  }
  return { winRates, moves }
}

/** A closer look goes to the position, to what follows each of its likeliest moves, and once more to what is still in doubt. */
const closeVisits = { position: 100, move: 50, again: 100 }

/**
 * The likeliest moves of a position, best first, each judged by a look at what follows it: a search of the position alone
 * promises too much of moves that it hardly tries.
 */
export async function weighMoves(
  table: Table,
  record: GameRecord,
  moveNumber: number,
  most = 5,
): Promise<EngineAnalysis | undefined> {
  const found = await lookAt(table, record, moveNumber, closeVisits.position, candidates.close)
  // Where a pass is best there is nothing left to compare.
  if (!found?.moves[0]?.points[0]) return found
  const color = nextColor(record, moveNumber)
  const follow = followAt(table, record, moveNumber, closeVisits.move)
  const stones = found.moves.filter(({ points: [point] }) => point)
  const lines = isOpen(record.size, found)
    ? await weigh(color, stones.slice(0, most), follow)
    : await weighDecided(color, stones, found, follow)
  return lines[0] && { ...found, ...meanOf(found, lines[0]), moves: lines }
}

/** Looks at what comes after other moves than the one that was played in this position. */
function followAt(table: Table, record: GameRecord, moveNumber: number, usualVisits: number): Follow {
  const before = record.moves.slice(0, moveNumber)
  return (instead, visits = usualVisits, moreKomi = 0) => {
    const tried = { ...record, komi: record.komi + moreKomi, moves: [...before, instead] }
    return lookAt(table, tried, moveNumber + 1, visits)
  }
}

/** The best of several looks promises too much, and the search of all moves together too little. */
function meanOf(a: Outlook, b: Outlook): Outlook {
  const mean = (one = 0, other = one) => (one + other) / 2
  return {
    winrateBlack: mean(a.winrateBlack, b.winrateBlack),
    scoreLeadBlack: mean(a.scoreLeadBlack, b.scoreLeadBlack),
  }
}

/** Judges one move again, after a closer look at it; nothing when the engine can't. */
export async function judgeClosely(
  table: Table,
  record: GameRecord,
  moveNumber: number,
): Promise<JudgedMove | undefined> {
  const before = await weighMoves(table, record, moveNumber - 1)
  const after = before && (await lookAt(table, record, moveNumber, closeVisits.move))
  if (!before || !after) return undefined
  return { ...judgeMove(record.size, moveNumber, record.moves[moveNumber - 1]!, before, after), rechecked: true }
}

/** The same for a review, which also tells what would have been better. */
export async function reviewClosely(
  table: Table,
  record: GameRecord,
  moveNumber: number,
  isWanted: () => boolean,
): Promise<JudgedMove | undefined> {
  // Every further question would fetch the engine anew for somebody who has left.
  const wanted: Table = { ask: async (game, question) => (isWanted() ? table.ask(game, question) : undefined) }
  const judged = await judgeClosely(wanted, record, moveNumber)
  // Where the best move was played, the others have been tried already.
  if (!judged || isBestMove(judged)) return judged
  const follow = followAt(wanted, record, moveNumber - 1, closeVisits.again)
  const before = { ...judged.before, moves: judged.candidates, visits: closeVisits.position }
  // A game that is looked at under other rules than its own may hold moves that these refuse.
  const at =
    positionsOf(record)[moveNumber - 1] ??
    positionsOf({ ...record, koRule: 'simple', suicideAllowed: true })[moveNumber - 1]!
  const candidates = await thinkAgain(at.board, judged, before, judged.after, follow)
  const { winrateLoss, scoreLoss } = lossOf({ candidates, point: judged.point }, judged)
  return { ...judged, candidates, winrateLoss, scoreLoss, grade: gradeOf(record.size, winrateLoss, scoreLoss) }
}
