import { BoardPosition, type GoMoveRejectionReason } from '#core/go/board-position.ts'
import { type BoardPoint, opponentOf, type StoneColor, samePoint } from '#core/go/stone.ts'
import { chargeClockForMove, elapsedOnRunningClock } from './clock.ts'
import { type GameSession, isOver, isPaused, isStarting } from './game-session.ts'

/** Whether the player's own move is due. */
export function isTurnOf(session: GameSession, color: StoneColor | undefined): color is StoneColor {
  return color !== undefined && session.toPlay === color && !isOver(session) && !isPaused(session)
}

/** What a game that goes on waits for, in the eyes of one of its players. */
export function turnState(session: GameSession, color: StoneColor | undefined) {
  if (isStarting(session)) return 'gettingReady'
  if (isPaused(session)) return 'paused'
  return isTurnOf(session, color) ? 'yourTurn' : 'waitingForOpponentDots'
}

function positionOf({ boardSize, stones, rules }: GameSession, toPlay: StoneColor): BoardPosition | undefined {
  return rules && new BoardPosition(boardSize, { stones, rules, toPlay })
}

/**
 * Why a move can't be played, as far as this device can tell; undefined when it may be, or when only the server knows.
 */
export function preflightMove(
  session: GameSession,
  { column, row }: BoardPoint,
  color: StoneColor,
): GoMoveRejectionReason | undefined {
  const { koPoint, boardSize, stones } = session
  if (Math.min(column, row) < 0 || Math.max(column, row) >= boardSize) return 'outOfBounds'
  if (stones.some((stone) => samePoint(stone, { column, row }))) return 'occupied'
  if (koPoint && samePoint(koPoint, { column, row })) return 'ko'
  return positionOf(session, color)?.checkMoveLegality(column, row, color)
}

/** The game as it will be once the server has taken the move; undefined when that can't be told. */
export function buildOptimisticView(
  session: GameSession,
  point: BoardPoint,
  color: StoneColor | undefined,
): GameSession | undefined {
  if (!isTurnOf(session, color)) return undefined
  const position = positionOf(session, color)
  const taken = position?.placeStoneCaptures(point.column, point.row, color)
  if (!position || !taken) return undefined
  const isSuicide = taken.some((stone) => samePoint(stone, point))
  const loser = isSuicide ? color : opponentOf(color)
  const { clock, moves, captured } = session
  return {
    ...session,
    stones: position.listPlacedStones(),
    moves: [...moves, { number: moves.length + 1, color, point, captured: taken }],
    toPlay: opponentOf(color),
    captured: { ...captured, [loser]: captured[loser] + taken.length },
    koPoint: undefined,
    positionEstimate: { ...session.positionEstimate, allowed: false, policy: 'disabled' },
    clock: clock && chargeClockForMove(clock, color, elapsedOnRunningClock(session)),
  }
}

/** The game as it will be once the server has taken the player's pass. */
export function buildPassedView(session: GameSession, color: StoneColor | undefined): GameSession | undefined {
  if (!isTurnOf(session, color)) return undefined
  const { clock, moves } = session
  return {
    ...session,
    moves: [...moves, { number: moves.length + 1, color, point: undefined, captured: [] }],
    toPlay: opponentOf(color),
    koPoint: undefined,
    clock: clock && chargeClockForMove(clock, color, elapsedOnRunningClock(session)),
  }
}
