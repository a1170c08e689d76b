/*
 * Drives the follow feature through GraphQL requests of test players against one server that the
 * whole file shares. Each test seats players of its own, brings about a meeting or writes rows by
 * hand, and then checks how both sides see the relation. The helpers play a game, resign it or
 * flatten a page of connections to names. Whether a game has merely begun or has left a record
 * matters throughout, because a follow by user id asks for the record.
 */
import { expect, test } from 'vitest'
import { roomsOf } from '../rooms/all.ts'
import { withSeat } from '../rooms/game/room.ts'
import { startGame } from '../rooms/game/seats.ts'
import { beginGame, newSeatedPlayer, type SeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

const summary = 'userId displayName followState canFollow title { titleId }'
/**
 * The four mutations share this selection, so a test reads `data.target` after any of them, while
 * the profile query yields the same fields without the wrapper.
 */
const target = `{ target { ${summary} } }`
const followRoomOpponent = `mutation followRoomOpponent($roomId: ID!) { followRoomOpponent(roomId: $roomId) ${target} }`
const followUser = `mutation followUser($userId: ID!) { followUser(userId: $userId) ${target} }`
const unfollowUser = `mutation unfollowUser($userId: ID!) { unfollowUser(userId: $userId) ${target} }`
const followOfRecord = `mutation followGameRecordOpponent($recordId: ID!) { followGameRecordOpponent(recordId: $recordId) ${target} }`
const profile = `query publicPlayerProfile($userId: ID!) { publicPlayerProfile(userId: $userId) { ${summary} } }`
const inbox = `query notifications { notifications(first: 10) {
  nodes { id type title body action { type entityId } readAt } nextCursor unreadCount } }`

/**
 * The cast promises three players whatever number of names comes in, so a test must take out no
 * more than it named; the rest would be undefined though typed as present.
 */
const people = (...names: string[]) =>
  Promise.all(names.map((name) => newSeatedPlayer(server.home, { name }))) as Promise<
    [SeatedPlayer, SeatedPlayer, SeatedPlayer]
  >

/** A game of which a record will be kept. */
async function playedGame(black: SeatedPlayer, white: SeatedPlayer): Promise<string> {
  const roomId = await beginGame(black, white)
  await roomsOf(server.home).change(roomId, startGame)
  // Even indexes are Black's and odd ones White's, so these eleven vertices give Black six moves
  // and White five. Each play is awaited before the next, since the players have to take turns.
  for (const [index, vertex] of 'C3 G7 G3 C7 E5 E7 E3 C5 G5 D6 F4'.split(' ').entries()) {
    await [black, white][index % 2]!.play(roomId, vertex)
  }
  return roomId
}

const resign = (player: SeatedPlayer, roomId: string) =>
  player.send('resignGame', { roomId, expectedGameVersion: 1, clientCommandId: player.commandId() })

/**
 * The names are lifted out of the nodes in the order of the answer, so that a test can check
 * contents and sorting at once.
 */
async function connections(player: SeatedPlayer, direction: string, first = 50, after?: string) {
  const { data } = await player.ask(
    `query socialConnections($direction: FollowDirection!, $first: Int!, $after: String) {
      socialConnections(direction: $direction, first: $first, after: $after) {
        totalCount nextCursor nodes { state user { displayName followState } } } }`,
    { direction, first, after },
  )
  return { ...data, names: data.nodes.map((node: { user: { displayName: string } }) => node.user.displayName) }
}

test('players follow whom they have met, and nobody else follows by a foreign room', async () => {
  const [ann, bob, eve] = await people('Ann', 'Bob', 'Eve')
  const roomId = await beginGame(ann, bob)

  const other = { userId: bob.id, displayName: 'Bob', canFollow: true, title: null }
  expect((await ann.ask(profile, { userId: bob.id })).data).toEqual({ ...other, followState: 'NONE' })
  // The two sit in one room but have no record of a game yet, so following by user id is refused
  // where following by room works.
  expect((await ann.ask(followUser, { userId: bob.id })).code).toBe('FOLLOW_NOT_ALLOWED')
  // The second round finds the row already there and must answer just as the first did.
  for (const _ of [1, 2]) {
    const { data } = await ann.ask(followRoomOpponent, { roomId })
    expect(data).toEqual({ target: { ...other, followState: 'FOLLOWING' } })
  }
  expect((await eve.ask(followRoomOpponent, { roomId })).code).toBe('ROOM_FORBIDDEN')

  // Whoever is followed may follow back without having met again.
  const back = await bob.ask(followUser, { userId: ann.id })
  // Bob sees Ann as FOLLOWS_YOU, which spares him the search for a common game; his own row then
  // makes it MUTUAL.
  expect(back.data.target).toMatchObject({ userId: ann.id, followState: 'MUTUAL' })
  expect((await ann.ask(unfollowUser, { userId: bob.id })).data.target.followState).toBe('FOLLOWS_YOU')

  const precheck =
    'query regionTransferPrecheck { regionTransferPrecheck(targetRegion: "elsewhere") { followsCleared } }'
  // Only Bob's row towards Ann is left, and it counts for her although she is the one followed.
  expect((await ann.ask(precheck)).data.followsCleared).toBe(1)
})

test('a finished game is a reason to follow its opponent, and nobody follows themselves', async () => {
  const [ann, bob, eve] = await people('Ann', 'Bob', 'Eve')
  const recordId = await playedGame(ann, bob)
  // The room's id serves as the id of the record, which can be looked up once the game has ended.
  await resign(bob, recordId)
  expect((await ann.ask(followOfRecord, { recordId })).data.target.followState).toBe('FOLLOWING')
  expect((await eve.ask(followOfRecord, { recordId })).code).toBe('GAME_RECORD_NOT_FOUND')
  // Two checks stand in the way with the same code: even if haveMet finds Bob in his own record,
  // `follow` still turns him away.
  expect((await bob.ask(followUser, { userId: bob.id })).code).toBe('FOLLOW_NOT_ALLOWED')
  expect((await bob.ask(profile, { userId: 'nobody' })).code).toBe('USER_NOT_FOUND')
})

test('a long list of followers comes in parts, the newest first', async () => {
  const { database } = server.home
  const [star] = await people('Star')
  for (const name of ['One', 'Two', 'Three']) {
    const [fan] = await people(name)
    // Written straight to the table, as these fans have played nobody, and one after another, so
    // that the times of following rise in the order of the names.
    await database.query('insert into follows (player_id, followed_id) values ($1, $2)', [fan.id, star.id])
  }
  const first = await connections(star, 'FOLLOWERS', 2)
  expect(first).toMatchObject({ totalCount: 3, names: ['Three', 'Two'] })
  const rest = await connections(star, 'FOLLOWERS', 2, first.nextCursor)
  expect(rest).toMatchObject({ names: ['One'], nextCursor: null })
  expect(await connections(star, 'FOLLOWING')).toMatchObject({ totalCount: 0, names: [] })
})

test('who was away finds word of a new follower and of a game that ended, each once and in their language', async () => {
  const [ann, bob] = await people('Ann', 'Bob')
  const roomId = await playedGame(ann, bob)
  // Each round inserts a new row and so calls notify again, yet the inbox below may hold only one
  // word of it.
  for (const _ of [1, 2]) {
    await ann.ask(followRoomOpponent, { roomId })
    await ann.ask(unfollowUser, { userId: bob.id })
  }
  // Bob plays White. His seat goes offline before Ann resigns, which makes him the one who was
  // away at the end.
  await roomsOf(server.home).change(roomId, (room) => withSeat(room, 'white', { isOnline: false }))
  await resign(ann, roomId)

  const { data } = await bob.ask(inbox)
  // Each body becomes a pattern: the first has to contain "won", while the empty one matches any
  // string.
  expect(data).toMatchObject({
    unreadCount: 2,
    nodes: [
      { title: 'Your game with Ann is over', body: /won/, action: { type: 'OPEN_GAME_RECORD', entityId: roomId } },
      { title: 'Ann follows you now', body: '', action: null, readAt: null },
    ].map((node) => ({ ...node, body: expect.stringMatching(node.body) })),
  })
  await bob.ask('mutation markNotificationRead($id: ID!) { markNotificationRead(id: $id) { ok } }', {
    id: data.nodes[0].id,
  })
  const count = 'query notificationUnreadCount { notificationUnreadCount }'
  expect((await bob.ask(count)).data).toBe(1)
  await bob.ask('mutation markAllNotificationsRead { markAllNotificationsRead { ok } }')
  expect((await bob.ask(count)).data).toBe(0)
  // Ann was neither followed nor marked as away, so nothing waits for her.
  expect((await ann.ask(inbox)).data.nodes).toEqual([])
})
