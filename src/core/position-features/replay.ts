import { boardGroups } from '#core/go/board-groups.ts'
import type { BoardPosition } from '#core/go/board-position.ts'
import { positionsOf } from '#core/go/game-position.ts'
import { opponentOf } from '#core/go/stone.ts'
import { FormatError } from '#core/json.ts'
import { type RuntimePosition, validateRuntimePosition } from './runtime-position.ts'

/** Plays the game again, by its rules and in turn: the board before the first move, then after each, the candidate last. */
export function replayPosition(position: RuntimePosition): readonly BoardPosition[] {
  validateRuntimePosition(position)
  const { firstPlayer, candidate } = position
  const moves = candidate ? [...position.moves, candidate] : position.moves
  const isInTurn = moves.every(({ color }, index) => color === (index % 2 ? opponentOf(firstPlayer) : firstPlayer))
  if (!isInTurn) throw new FormatError('Move has wrong player')
  const boards = positionsOf({ ...position, moves }).map(({ board }) => board)
  if (boardGroups(boards[0]!).some(({ liberties }) => liberties.length === 0)) {
    throw new FormatError('Setup contains a zero-liberty group')
  }
  if (boards.length <= moves.length) throw new FormatError('Illegal move')
  return boards
}
