import { judgeClosely } from '#core/engine/judge-game.ts'
import { leadFor, pointsOfMistake } from '#core/engine/review-formulas.ts'
import type { EngineTable } from '#core/engine/table.ts'
import { groupFrom } from '#core/go/board-groups.ts'
import type { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, opponentOf } from '#core/go/stone.ts'
import { savingMove } from '#core/position-features/techniques/chase.ts'
import { ReadingBoard } from '#core/position-features/techniques/reading-board.ts'
import type { Claim } from '#features/coach/speech/remark.ts'

type Table = Pick<EngineTable, 'ask'>

/** Whether the engine agrees, once the coach has answered the player. */
type Opinion = (table: Table, game: LocalGame, stones: readonly BoardPoint[]) => Promise<boolean>

/** The player's last move, which the coach has answered. */
const judgeLastMove = (table: Table, { record }: LocalGame) => judgeClosely(table, record, record.moves.length - 1)

/** More points than these are only at stake while stones are still to live or die. */
const pointsOfFight = 7
/** Less than this, of 1, and nobody can be sure that a stone stays. */
const doubtful = 0.2
/** From here down it is surely lost. */
const gone = -0.6

/** Who passed now would not lose much. */
const isFightOver: Opinion = async (table, { record, toPlay }) => {
  const moves = [...record.moves, { color: toPlay }]
  const pass = await judgeClosely(table, { ...record, moves }, moves.length)
  return pass?.scoreLoss !== undefined && pass.scoreLoss < pointsOfFight
}

/**
 * How the worst of the player's stones stands, or with `Math.max` the best, from 1, it stays, to -1: now, or once a move or
 * a pass has been played.
 */
async function fateOf(
  table: Table,
  { record, toPlay }: LocalGame,
  stones: readonly BoardPoint[],
  next?: { readonly point?: BoardPoint },
  pick = Math.min,
): Promise<number> {
  const played = next ? { ...record, moves: [...record.moves, { color: toPlay, ...next }] } : record
  const owners = await table.ask(played, (engine) => engine.ownership(next ? opponentOf(toPlay) : toPlay))
  if (!owners) return Number.NaN
  return pick(...stones.map(({ column, row }) => leadFor(toPlay, owners.values[row * record.size + column]!)))
}

function findSavingMove({ board }: LocalGame, [stone]: readonly BoardPoint[]): BoardPoint | undefined {
  const reading = ReadingBoard.of(board)
  const move = stone && savingMove(reading, reading.numberOf(stone))
  return move === undefined ? undefined : reading.pointAt(move)
}

const isInAtari = ({ board, toPlay }: LocalGame, [stone]: readonly BoardPoint[]) =>
  stone !== undefined && groupFrom(board, stone, toPlay).liberties.length === 1

const isUnsettled: Opinion = async (table, game, stones) => (await fateOf(table, game, stones, {})) < doubtful

/** What the board alone can't tell: such remarks are made only where the engine agrees. */
export const opinions: Readonly<Record<Claim, Opinion>> = {
  async praise(table, game, stones) {
    const judged = await judgeLastMove(table, game)
    // A quick look may be off by a point.
    const isGood = judged?.grade === 'good' && judged.scoreLoss! <= pointsOfMistake(game.settings.size) / 2
    // Nobody is praised for what they have done with stones that are lost all the same.
    const own = stones.filter(({ column, row }) => game.board.stoneAt(column, row) === game.toPlay)
    return isGood && (own.length === 0 || (await fateOf(table, game, own)) > gone)
  },
  async blame(table, game) {
    const judged = await judgeLastMove(table, game)
    return judged?.scoreLoss !== undefined && judged.scoreLoss >= 1
  },
  async danger(table, game, stones) {
    const point = findSavingMove(game, stones)
    // Stones in atari can be taken, though their place may be won back.
    const isInDanger = isInAtari(game, stones) || (await isUnsettled(table, game, stones))
    if (!point || !isInDanger) return false
    return (await fateOf(table, game, stones, { point })) > -doubtful
  },
  async unsettled(table, game, stones) {
    // Where all are lost already there is nothing to help.
    return (await isUnsettled(table, game, stones)) && (await fateOf(table, game, stones, undefined, Math.max)) > gone
  },
  async lost(table, game, stones) {
    return !findSavingMove(game, stones) && (await fateOf(table, game, stones)) < gone
  },
  calm: isFightOver,
}
