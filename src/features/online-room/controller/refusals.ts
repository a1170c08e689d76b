import type { Sayable } from '#core/l10n/say.ts'
import { explain, type Refusals } from '#core/net/explain.ts'
import { apiErrorCode } from '#core/net/failure.ts'
import { roomTexts } from '../texts.ts'

/** What the player is told when the room refuses something. */
const refusals: Refusals = {
  UNAUTHENTICATED: 'pleaseSignIn',
  SESSION_REPLACED: 'thisGameWasTakenOverOn',
  INVALID_MOVE: 'moveFailed',
  NOT_YOUR_TURN: 'itIsNotYourTurnYet',
  OCCUPIED_POINT: 'thatIntersectionIsAlreadyOccupied',
  SUICIDE_PROHIBITED: 'thisRuleSetDoesNotAllow',
  KO_PROHIBITED: 'thatMoveViolatesTheKoRule',
  STALE_GAME_VERSION: 'thePositionChangedPleaseChooseYour',
  ROOM_NOT_PLAYING: 'theCurrentGameStateDoesNot',
  GAME_FINISHED: 'theCurrentGameStateDoesNot',
  ROOM_NOT_FOUND: roomTexts.noSuchRoom,
  ROOM_FORBIDDEN: roomTexts.roomOfOthers,
  ROOM_COUNT_LIMIT: 'bothPlayersShareThreeCountsPer',
  ROOM_COUNT_ALREADY_USED: 'thisTurnHasAlreadyBeenCounted',
}

export function explainRoomFailure(error: unknown, otherwise?: Sayable): Sayable {
  return explain(error, refusals, otherwise)
}

const hasCode = (codes: readonly string[]) => (error: unknown) => codes.includes(apiErrorCode(error) ?? '')

/** This device may no longer play in the room. */
export const losesSeat = hasCode(['SESSION_REPLACED', 'UNAUTHENTICATED'])

/** The server may have done it and can't tell yet, as when its database is away. */
export const isUndecided = hasCode([
  'COMMAND_CONFIRMATION_PENDING',
  'AOF_CONFIRM_PENDING',
  'STORAGE_CAS_CONFLICT',
  'INTERNAL_ERROR',
  'SERVER_BUSY',
])

/** The game has gone on without this device. */
export const isOutOfDate = hasCode(['STALE_GAME_VERSION', 'NOT_YOUR_TURN', 'ROOM_NOT_PLAYING', 'GAME_FINISHED'])

/** It came after the end. The result is about to show, and says more than a refusal. */
export const isOverAlready = hasCode(['GAME_FINISHED'])

/** Nobody has refused: the answer is missing, not the act. */
export const isUnanswered = (error: unknown) => apiErrorCode(error) === undefined
