import type { Region } from '../region.ts'
import { type Answer, ask, follow, newPlayer } from './server.ts'

/** The fields of a room that tests look at. */
const fields = `id roomId mode status stateVersion gameVersion presenceVersion turnSequence board result finishReason
  finishVersion winnerColor nextToPlay lastEventSequence consecutivePasses ratingEligible
  score { deadStones result blackConfirmed whiteConfirmed } ratingSettlements { userId delta goRankAfter }
  seats { userId seatColor displayName goRank connectionState }
  clock { blackMainMs whiteMainMs blackByoLeft whiteByoLeft runningColor }
  moves { moveNo color vertex pass captured } start { phase revision myReadyState opponentReadyState explicitReadyRequired }
  setup { handicap initialStones { color vertex } }`

const eventFields = `sequence type gameVersion presenceVersion clientCommandId
  state { board moveNo turnSequence toPlay phase result finishReason recordId clock { blackMainMs whiteMainMs runningColor }
    score { deadStones result } }
  move { moveNo color vertex } presence { startPhase players { userId connectionState } }
  negotiation { canDraw pending { id kind status } } snapshot { moves { vertex } }`

/** Somebody who sits at a game, and asks as the app does. */
export type SeatedPlayer = Awaited<ReturnType<typeof newSeatedPlayer>>

export async function newSeatedPlayer(
  region: Region,
  { address, ...about }: { name?: string; rank?: string; address?: string } = {},
) {
  const headers = address === undefined ? undefined : { 'X-Forwarded-For': address }
  const player = { ...(await newPlayer(region, about)), headers }
  let commands = 0

  const send = (name: string, input: object, selection = `{ ${fields} }`): Promise<Answer> => {
    const type = `${name[0]!.toUpperCase()}${name.slice(1)}Input`
    return ask(region, `mutation ${name}($input: ${type}!) { ${name}(input: $input) ${selection} }`, { input }, player)
  }
  const session = async (roomId: string) =>
    (
      await ask(
        region,
        `query gameSession($roomId: ID!) { gameSession(roomId: $roomId) { ${fields} } }`,
        { roomId },
        player,
      )
    ).data

  return {
    ...player,
    send,
    session,
    commandId: () => `${player.id}-${++commands}`,
    ask: (text: string, variables: object = {}) => ask(region, text, variables as Record<string, unknown>, player),

    /** Plays a stone, or passes for "-", for the room as it stands. */
    async play(roomId: string, vertex: string, more: object = {}): Promise<Answer> {
      const { moves, turnSequence } = await session(roomId)
      const name = vertex === '-' ? 'passTurn' : 'playMove'
      return send(
        name,
        {
          roomId,
          ...(vertex !== '-' && { vertex }),
          expectedMoveNo: moves.length,
          expectedTurnSequence: turnSequence,
          clientCommandId: `${player.id}-${++commands}`,
          ...more,
        },
        '{ eventSequence gameVersion turnSequence clientCommandId move { moveNo vertex captured } state { board moveNo phase } }',
      )
    },

    async listen(roomId: string, afterSequence = 0) {
      const events = await follow(
        region,
        `subscription RoomChannel($roomId: ID!, $afterSequence: Long) {
          roomChannel(roomId: $roomId, afterSequence: $afterSequence) { ${eventFields} } }`,
        { roomId, afterSequence },
        player,
      )
      return { next: () => events.next() as Promise<Answer['data']>, close: events.close }
    },
  }
}

/** A friends' game that has begun: the first plays black. */
export async function beginGame(black: SeatedPlayer, white: SeatedPlayer, setting: object = {}): Promise<string> {
  const { data: room } = await black.send('createRoomSession', {
    mode: 'CASUAL',
    creatorColor: 'BLACK',
    boardSize: 9,
    rules: 'chinese',
    ...setting,
  })
  const { roomId } = room
  const invite = 'mutation createFriendRoomInvite($roomId: ID!) { createFriendRoomInvite(roomId: $roomId) }'
  const { data: token } = await black.ask(invite, { roomId })
  await white.ask('mutation joinFriendRoomInvite($token: String!) { joinFriendRoomInvite(token: $token) }', { token })
  const startRevision = 2
  for (const player of [black, white]) {
    await player.send('setGameReady', { roomId, ready: true, startRevision, idempotencyKey: 'ready' })
  }
  return roomId
}
