import { expect, test } from 'vitest'
import { beginGame, newSeatedPlayer, type SeatedPlayer } from '../../testing/players.ts'
import { follow } from '../../testing/server.ts'
import { testServer } from '../../testing/test-server.ts'
import { roomsOf } from '../all.ts'
import { startGame } from '../game/seats.ts'

const server = testServer({ housePlayers: false })

/** Two players whose game has begun, and somebody who is not in it. */
async function game() {
  const [ann, bob, eve] = await Promise.all(['Ann', 'Bob', 'Eve'].map((name) => newSeatedPlayer(server.home, { name })))
  const roomId = await beginGame(ann!, bob!)
  await roomsOf(server.home).change(roomId, startGame)
  return { roomId, ann: ann!, bob: bob!, eve: eve! }
}

const say = (player: SeatedPlayer, roomId: string, presetCode: string, idempotencyKey = player.commandId()) =>
  player.send('sendGameChatMessage', { roomId, presetCode, idempotencyKey }, '{ sequence presetCode }')

const heard = async (player: SeatedPlayer, roomId: string, afterSequence = 0) =>
  (
    await player.ask(
      `query gameChat($roomId: ID!, $afterSequence: Long!) {
        gameChat(roomId: $roomId, afterSequence: $afterSequence) { sequence senderSeat presetCode hiddenForMe } }`,
      { roomId, afterSequence },
    )
  ).data

const capability = '{ presetAllowed mutedByMe blocked reasonCode }'
const mute = (player: SeatedPlayer, roomId: string, muted: boolean) =>
  player.ask(
    `mutation setGameChatMuted($roomId: ID!, $muted: Boolean!) {
      setGameChatMuted(roomId: $roomId, muted: $muted) ${capability} }`,
    { roomId, muted },
  )

const resign = (player: SeatedPlayer, roomId: string) =>
  player.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: player.commandId() })

test('the two hear each other, each message once, and nobody else hears them', async () => {
  const { roomId, ann, bob, eve } = await game()
  const signals = await follow(
    server.home,
    'subscription GameChatSignals($roomId: ID!) { gameChatSignals(roomId: $roomId) { latestSequence } }',
    { roomId },
    bob,
  )
  for (const _ of [1, 2]) expect((await say(ann, roomId, 'HELLO', 'k1')).data.sequence).toBe(1)
  expect(await signals.next()).toEqual({ latestSequence: 1 })
  signals.close()
  await say(bob, roomId, 'EMOJI_BOW')
  const [hello, bow] = [
    { sequence: 1, senderSeat: 'BLACK', presetCode: 'HELLO', hiddenForMe: false },
    { sequence: 2, senderSeat: 'WHITE', presetCode: 'EMOJI_BOW', hiddenForMe: false },
  ]
  expect(await heard(bob, roomId)).toEqual([hello, bow])
  expect(await heard(ann, roomId, 1)).toEqual([bow])
  expect((await say(eve, roomId, 'HELLO')).code).toBe('ROOM_FORBIDDEN')
  expect((await say(ann, roomId, 'YOU_FOOL')).code).toBe('INVALID_REQUEST')
})

test('who is muted is not heard, in later games neither, and does not learn of it', async () => {
  const { roomId, ann, bob } = await game()
  expect((await mute(bob, roomId, true)).data).toMatchObject({ mutedByMe: true, presetAllowed: true })
  expect((await say(ann, roomId, 'HELLO')).code).toBeUndefined()
  expect(await heard(bob, roomId)).toMatchObject([{ hiddenForMe: true }])
  await resign(ann, roomId)

  const again = await beginGame(ann, bob)
  await say(ann, again, 'HELLO')
  expect(await heard(bob, again)).toMatchObject([{ hiddenForMe: true }])
  await mute(bob, again, false)
  expect(await heard(bob, again)).toMatchObject([{ hiddenForMe: false }])
})

test('nobody is talked down, and after the game there is silence', async () => {
  const { roomId, ann } = await game()
  for (let n = 0; n < 5; n++) expect((await say(ann, roomId, 'GOOD_MOVE')).code).toBeUndefined()
  const refusal = await say(ann, roomId, 'GOOD_MOVE')
  expect(refusal.code).toBe('RATE_LIMITED')
  expect(refusal.errors?.[0]?.message).toBe('Too many attempts. Try again in 1 min.')
  await resign(ann, roomId)
  expect((await say(ann, roomId, 'GOOD_GAME')).code).toBe('CHAT_CLOSED')
  const asked = await ann.ask(
    `query gameChatCapability($roomId: ID!) { gameChatCapability(roomId: $roomId) ${capability} }`,
    { roomId },
  )
  expect(asked.data).toMatchObject({ presetAllowed: false, reasonCode: 'CHAT_CLOSED' })
})

const feedback = (player: SeatedPlayer, roomId: string, about: object) =>
  player.send('submitOpponentFeedback', { roomId, idempotencyKey: 'k', ...about }, '{ kind reason reviewStatus }')

test('one word about the opponent of a game, kept with how the game stood; praise comes after it', async () => {
  const { roomId, ann, bob, eve } = await game()
  expect((await feedback(ann, roomId, { kind: 'PRAISE' })).code).toBe('FEEDBACK_TOO_EARLY')
  const report = { kind: 'REPORT', reason: 'STALLING', detail: ' Nothing for an hour ' }
  expect((await feedback(bob, roomId, report)).data).toEqual({
    kind: 'REPORT',
    reason: 'STALLING',
    reviewStatus: 'PENDING',
  })
  expect((await feedback(eve, roomId, report)).code).toBe('ROOM_FORBIDDEN')
  for (const [index, vertex] of 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ').entries()) {
    await [ann, bob][index % 2]!.play(roomId, vertex)
  }
  await resign(bob, roomId)
  expect((await feedback(bob, roomId, { kind: 'PRAISE' })).data.kind).toBe('REPORT')
  expect((await feedback(ann, roomId, { kind: 'PRAISE' })).data.kind).toBe('PRAISE')
  const [kept] = await server.home.database.query<{ detail: string; game: object }>(
    'select detail, game from opponent_feedback where giver_id = $1',
    [bob.id],
  )
  expect(kept).toMatchObject({ detail: 'Nothing for an hour', game: { status: 'PLAYING', moves: 0 } })

  // Titles come from ranked games only.
  const { data } = await bob.ask('query myTitles { myTitles { items { titleId progress } } }')
  expect(data.items).toContainEqual({ titleId: 'T_GOOD_SPORT', progress: 0 })
})

test('the opponent’s profile tells how the two have fared', async () => {
  const { roomId, ann, bob } = await game()
  for (const [index, vertex] of 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ').entries()) {
    await [ann, bob][index % 2]!.play(roomId, vertex)
  }
  await resign(bob, roomId)
  const { data } = await ann.ask(
    `query inGameOpponentProfile($roomId: ID!) { inGameOpponentProfile(roomId: $roomId) {
      userId displayName seatColor followState canFollow gamesPlayed winRate ratingVal rankPoints title { titleId }
      headToHead { totalGames wins losses draws } recentRecord { wins losses outcomes } } }`,
    { roomId },
  )
  expect(data).toMatchObject({
    userId: bob.id,
    seatColor: 'WHITE',
    followState: 'NONE',
    canFollow: true,
    gamesPlayed: 1,
    winRate: 0,
    headToHead: { totalGames: 1, wins: 1, losses: 0, draws: 0 },
    recentRecord: { wins: 0, losses: 1, outcomes: ['LOSS'] },
  })
})
