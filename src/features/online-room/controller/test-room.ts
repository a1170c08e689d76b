import { observable } from 'mobx'
import { vi } from 'vitest'
import { Events } from '#core/events.ts'
import type { JsonMap } from '#core/json.ts'
import type { GraphqlWsStatus } from '#core/net/realtime.ts'
import type { ConnectivityKind } from '#core/platform/connectivity.ts'
import type { LifecycleState } from '#core/platform/lifecycle.ts'
import type { RoomService } from '../room-service.ts'
import type { GameSession } from '../session/game-session.ts'
import { parseCommandResult, type RoomEvent } from '../session/room-event.ts'
import { moveJson, stateJson, testEvent, testSession } from '../session/test-session.ts'
import { RoomController } from './room.ts'

/** A refusal as the backend's client throws it. */
export const refused = (code: string) => Object.assign(new Error(code), { code })

/** A room whose server is the test: every operation is a mock, and events come by `tell`. */
export function testRoom(
  session: GameSession = testSession(),
  closedRequests = observable.set<string>(),
  opensItself = false,
) {
  let listener: ((event: RoomEvent) => void) | undefined
  const socket = {
    status: 'open' as GraphqlWsStatus,
    statusChanges: new Events<GraphqlWsStatus>(),
    reconnectNow: vi.fn(),
    check: vi.fn(),
  }
  const server = {
    socket,
    close: vi.fn(),
    subscribeRoomChannel: vi.fn((_after: () => number, { next }: { next: (event: RoomEvent) => void }) => {
      listener = next
      return () => {
        listener = undefined
      }
    }),
    gameSession: vi.fn(async () => session),
    joinRoomSession: vi.fn(async () => {}),
    resumeRoom: vi.fn(async () => ({ status: 'resumed', connectionEpoch: 7, session })),
    roomHeartbeat: vi.fn(
      async () => ({ accepted: true, gameVersion: 0, presenceVersion: 0, lastEventSequence: 0 }) as object,
    ),
    reportGameReady: vi.fn(async () => session),
    setGameReady: vi.fn(async () => session),
    playMove: vi.fn(async () => played(1, 'C3')),
    passTurn: vi.fn(async () => played(1, null)),
    resignGame: vi.fn(async () => session),
    toggleDeadStone: vi.fn(async () => session),
    confirmScore: vi.fn(async () => session),
    continuePlay: vi.fn(async () => session),
    refereeGame: vi.fn(async () => session),
    adjudicateGame: vi.fn(async (): Promise<JsonMap> => ({})),
    gameNegotiationState: vi.fn(async (): Promise<JsonMap> => ({ canDraw: true, canUndo: false })),
    requestGameNegotiation: vi.fn(async (): Promise<JsonMap> => ({ canDraw: false })),
    respondGameNegotiation: vi.fn(async (): Promise<JsonMap> => ({})),
  }
  const appStates = new Events<LifecycleState>()
  const networks = new Events<ConnectivityKind>()
  const room = new RoomController(
    server as unknown as RoomService,
    'me',
    { play() {} },
    {
      lifecycle: { state: 'resumed', listen: (heard) => appStates.listen(heard) },
      connectivity: { read: async () => 'wifi', listen: (heard) => networks.listen(heard) },
      openRooms: new Set(),
      opensItself,
    },
    closedRequests,
  )
  return {
    room,
    closedRequests,
    server,
    appStates,
    networks,
    tell: (json: JsonMap) => listener?.(testEvent(json)),
    become(status: GraphqlWsStatus) {
      socket.status = status
      socket.statusChanges.emit(status)
    },
  }
}

/** What the server answers to a move, and tells everybody. */
export const playedJson = (moveNo: number, vertex: string | null, changes: JsonMap = {}): JsonMap => ({
  gameVersion: moveNo + 1,
  move: moveJson(moveNo, vertex),
  state: stateJson(moveNo),
  ...changes,
})

export const played = (moveNo: number, vertex: string | null) => parseCommandResult(playedJson(moveNo, vertex))
