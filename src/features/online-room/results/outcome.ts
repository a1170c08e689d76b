import { parseResultWinner } from '#core/go/game-result.ts'
import type { StoneColor } from '#core/go/stone.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { PlainTextId } from '#core/l10n/table.ts'
import { gameTexts } from '#ui/kit/game/texts.ts'
import { type GameSession, isOver, isReady, type RatingSettlement, seatOf } from '../session/game-session.ts'
import { resultTexts } from './texts.ts'

/** A game's end as the player sees it; `pending` until the server has the last word. */
export type OnlineGameOutcome = 'win' | 'loss' | 'draw' | 'invalid' | 'aborted' | 'ended' | 'pending'

export interface RoomOutcome {
  readonly outcome: OnlineGameOutcome
  readonly reason: Sayable
  readonly result: string | undefined
  /** Absent where nothing was kept of the game. */
  readonly recordId: string | undefined
  readonly isRated: boolean
  /** Comes a moment after the end. */
  readonly settlement: RatingSettlement | undefined
}

const reasons: Readonly<Record<string, PlainTextId>> = {
  RESIGN: 'aPlayerResigned',
  CLOCK_TIMEOUT: 'timeExpired',
  DISCONNECT_FORFEIT: 'offlineGracePeriodExpired',
  SCORE_CONFIRMED: 'scoredUnderTheGameRules',
  DRAW_AGREED: 'bothPlayersAgreedToADraw',
  ADMIN_ADJUDICATED: 'gameAdjudicated',
  WAITING_TIMEOUT: 'opponentDidNotJoinInTime',
  MUTUAL_DISCONNECT: 'bothPlayersDisconnected',
  SESSION_EXPIRED: 'gameSessionExpired',
  ROBOT_WORKER_FAILED: 'opponentServiceUnavailable',
  STATE_UNRECOVERABLE: 'gameStateCouldNotBeRecovered',
  TOO_FEW_MOVES: 'invalidGame10MovesOrFewer',
  ADMIN_ABORTED: 'gameAbortedByAnAdministrator',
}

/** How a game ended for this player; undefined while it goes on. */
export function outcomeOf(session: GameSession, userId: string): RoomOutcome | undefined {
  if (!isOver(session)) return undefined
  const isFinished = session.status === 'finished'
  const color = seatOf(session, userId)?.color
  return {
    outcome: outcomeFor(session, color),
    reason: reasonFor(session, color),
    result: session.result,
    recordId: isFinished ? session.finishVersion : undefined,
    isRated: isFinished && session.ratingEligible,
    settlement: isFinished ? session.ratingSettlements.find((settled) => settled.userId === userId) : undefined,
  }
}

function reasonFor({ finishReason = '', winner, start }: GameSession, color?: StoneColor): Sayable {
  const isLate = color && !isReady(start.myReadyState) && isReady(start.opponentReadyState)
  if (finishReason === 'WAITING_TIMEOUT' && isLate) return resultTexts.youWereLate
  // Whoever only watches is told that a player did.
  if (finishReason === 'RESIGN' && winner && color) {
    return winner === color ? 'opponentResigned' : gameTexts.youResigned
  }
  return reasons[finishReason] ?? 'gameEnded'
}

function outcomeFor({ status, winner, finishReason, result }: GameSession, color?: StoneColor): OnlineGameOutcome {
  if (status === 'aborted') return finishReason === 'TOO_FEW_MOVES' ? 'invalid' : 'aborted'
  if (winner) return winner === color ? 'win' : 'loss'
  return finishReason === 'DRAW_AGREED' || parseResultWinner(result) === 'draw' ? 'draw' : 'ended'
}

export const outcomeTitles: Readonly<Record<OnlineGameOutcome, PlainTextId>> = {
  win: 'youWin',
  loss: 'youLose',
  draw: 'resultDraw',
  invalid: 'gameEnded',
  aborted: 'gameAborted',
  ended: 'gameEnded',
  pending: 'waitingForTheServerToConfirm',
}

/** A change of rating with its sign, as "+9.50". */
export const formatRatingDelta = (delta: number) => `${delta < 0 ? '-' : '+'}${Math.abs(delta).toFixed(2)}`
