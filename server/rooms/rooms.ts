import type { Operation } from '../graphql/schema.ts'
import { Refusal } from '../refusal.ts'

const closed = () => {
  throw new Refusal('ROOM_NOT_FOUND', 'Rooms are not open yet', { httpStatus: 503 })
}
const all = (names: string): Record<string, Operation> =>
  Object.fromEntries(names.split(' ').map((name) => [name, closed]))

export const queries = all('gameSession activeGameSession gameNegotiationState rematchState')

export const mutations = all(
  `createRoomSession startQuickGame createFriendRoomInvite joinFriendRoomInvite joinRoomSession resumeRoom roomHeartbeat reportGameReady setGameReady playMove passTurn resignGame toggleDeadStone confirmScore continuePlay requestGameNegotiation respondGameNegotiation adjudicateGame refereeGame requestRematch respondRematch cancelRematch`,
)

export const subscriptions = { roomChannel: { follow: closed, answer: closed } }
