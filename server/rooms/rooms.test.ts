import { afterAll, beforeAll, expect, test } from 'vitest'
import { beginGame, newSeatedPlayer, type SeatedPlayer } from '../testing/players.ts'
import { startTestServer, type TestServer } from '../testing/server.ts'
import { roomsOf } from './all.ts'
import { startGame } from './game/seats.ts'

let server: TestServer
beforeAll(async () => {
  server = await startTestServer({ housePlayers: false })
})
afterAll(() => server.close())

/** Two players whose game has begun; nobody waits for the countdown. */
async function game(setting: object = {}): Promise<readonly [string, SeatedPlayer, SeatedPlayer]> {
  const { home } = server
  const [ann, bob] = await Promise.all([newSeatedPlayer(home, { name: 'Ann' }), newSeatedPlayer(home, { name: 'Bob' })])
  const roomId = await beginGame(ann, bob, setting)
  await roomsOf(home).change(roomId, startGame)
  return [roomId, ann, bob]
}

const eleven = 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'

async function playAll(roomId: string, players: readonly [SeatedPlayer, SeatedPlayer], moves: string) {
  for (const [index, vertex] of moves.split(' ').entries()) {
    const { code } = await players[index % 2]!.play(roomId, vertex)
    expect(code, vertex).toBeUndefined()
  }
}

test('a friend comes by invitation, both hear of every move, and the record knows who won', async () => {
  const [roomId, ann, bob] = await game()
  const events = await bob.listen(roomId, (await bob.session(roomId)).lastEventSequence)
  const played = await ann.play(roomId, 'C3')
  expect(played.data).toMatchObject({ move: { moveNo: 1, vertex: 'C3' }, state: { phase: 'PLAYING' } })
  expect(await events.next()).toMatchObject({
    sequence: played.data.eventSequence,
    type: 'MOVE_PLAYED',
    clientCommandId: played.data.clientCommandId,
    move: { vertex: 'C3' },
  })
  events.close()
  await playAll(roomId, [bob, ann], eleven.split(' ').slice(1).join(' '))
  const { gameVersion } = await ann.session(roomId)
  const { data } = await bob.send('resignGame', {
    roomId,
    expectedGameVersion: gameVersion,
    clientCommandId: bob.commandId(),
  })
  expect(data).toMatchObject({ status: 'FINISHED', result: 'B+R', finishReason: 'RESIGN', finishVersion: roomId })
  const stats = await ann.ask('query userStats { userStats { gamesPlayed wins losses winRate } }')
  expect(stats.data).toEqual({ gamesPlayed: 1, wins: 1, losses: 0, winRate: 1 })
})
