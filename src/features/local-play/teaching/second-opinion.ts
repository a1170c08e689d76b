import { judgeClosely } from '#core/engine/judge-game.ts'
import { isMistake } from '#core/engine/judged-move.ts'
import type { EngineTable } from '#core/engine/table.ts'
import type { LocalGame } from '#core/go/local-game.ts'

type Opinion = (table: Pick<EngineTable, 'ask'>, game: LocalGame) => Promise<boolean>

/** A review would not call the player's last move, which the coach has answered, a mistake. */
export const wasGoodMove: Opinion = async (table, { record }) => {
  const judged = await judgeClosely(table, record, record.moves.length - 1)
  return judged !== undefined && !isMistake(judged)
}

/** So many points are only at stake while stones are still to live or die. */
const pointsOfFight = 10

/** Who passed now would not lose much. */
const isFightOver: Opinion = async (table, { record, toPlay }) => {
  const moves = [...record.moves, { color: toPlay }]
  const pass = await judgeClosely(table, { ...record, moves }, moves.length)
  return pass?.scoreLoss !== undefined && pass.scoreLoss < pointsOfFight
}

/** What the board alone can't tell: remarks that are made only where the engine agrees. */
export const opinions: Readonly<Record<string, Opinion>> = {
  capture: wasGoodMove,
  atari_opponent: wasGoodMove,
  endgame_start: isFightOver,
}
