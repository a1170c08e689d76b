import type { JsonMap } from '#core/json.ts'
import { type GameSession, parseGameSession } from './game-session.ts'
import { parseRoomEvent, type RoomEvent } from './room-event.ts'

/** The board's text with stones given by column and row, as { '2,3': 'B' }. */
export function boardText(size: number, stones: Readonly<Record<string, string>> = {}): string {
  const points = Array.from({ length: size * size }, (_, index) => `${index % size},${Math.floor(index / size)}`)
  return points.map((point) => stones[point] ?? '.').join('')
}

export const testClock = {
  mainTimeMs: 300_000,
  byoPeriods: 3,
  byoPeriodMs: 20_000,
  blackMainMs: 60_000,
  whiteMainMs: 90_000,
  blackByoLeft: 3,
  whiteByoLeft: 3,
  blackByoTimeMs: 20_000,
  whiteByoTimeMs: 20_000,
  runningColor: 'BLACK',
}

/** A game on 9 lines as the server writes it: "me" plays black and is to move. */
export function sessionJson(changes: JsonMap = {}): JsonMap {
  return {
    roomId: 'room',
    mode: 'CASUAL',
    presentationKind: 'STANDARD',
    status: 'PLAYING',
    stateVersion: 1,
    gameVersion: 1,
    presenceVersion: 1,
    turnSequence: 1,
    lastEventSequence: 1,
    boardSize: 9,
    board: boardText(9),
    rules: 'chinese',
    komi: 7.5,
    nextToPlay: 'BLACK',
    seats: [
      { userId: 'me', seatColor: 'BLACK', displayName: 'Ann', goRank: '5k', connectionState: 'ONLINE' },
      { userId: 'you', seatColor: 'WHITE', displayName: 'Bo', goRank: '4k', connectionState: 'ONLINE' },
    ],
    position: { capturedBlack: 0, capturedWhite: 0, koPoint: null, positionHash: 'start' },
    clock: testClock,
    moves: [],
    start: { phase: 'STARTED', revision: 1, serverTime: '2026-03-10T12:00:00Z' },
    setup: { initialStones: [] },
    ...changes,
  }
}

export const testSession = (changes?: JsonMap): GameSession => parseGameSession(sessionJson(changes))

export function moveJson(moveNo: number, vertex: string | null, captured: readonly string[] = []): JsonMap {
  return { moveNo, color: moveNo % 2 === 1 ? 'BLACK' : 'WHITE', vertex, pass: vertex === null, captured }
}

/** The game's part of an event after so many moves. */
export function stateJson(moveNo: number, changes: JsonMap = {}): JsonMap {
  return {
    boardSize: 9,
    board: boardText(9),
    moveNo,
    turnSequence: moveNo + 1,
    toPlay: moveNo % 2 === 0 ? 'BLACK' : 'WHITE',
    phase: 'PLAYING',
    positionHash: `after ${moveNo}`,
    clock: testClock,
    ...changes,
  }
}

export const testEvent = (json: JsonMap): RoomEvent => parseRoomEvent({ roomChannel: json })
