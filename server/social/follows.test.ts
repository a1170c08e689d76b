import { expect, test } from 'vitest'
import { newSeatedPlayer } from '../testing/players.ts'
import { testServer } from '../testing/test-server.ts'

const server = testServer()

const follow = `mutation followRoomOpponent($roomId: ID!) {
  followRoomOpponent(roomId: $roomId) { target { userId displayName followState canFollow title { titleId } } } }`

test('players follow whom they have met, and nobody else follows by a foreign room', async () => {
  const { home } = server
  const [ann, bob, eve] = await Promise.all(['Ann', 'Bob', 'Eve'].map((name) => newSeatedPlayer(home, { name })))
  const { data: ticket } = await ann!.send(
    'enqueueMatch',
    { kind: 'RANKED', boardSize: 19, rules: 'chinese' },
    '{ ticketId }',
  )
  expect(ticket.ticketId).toBeDefined()
  const matched = await bob!.send('enqueueMatch', { kind: 'RANKED', boardSize: 19, rules: 'chinese' }, '{ roomId }')
  const { roomId } = matched.data

  const target = { userId: bob!.id, displayName: 'Bob', canFollow: true, title: null }
  for (const _ of [1, 2]) {
    expect((await ann!.ask(follow, { roomId })).data).toEqual({ target: { ...target, followState: 'FOLLOWING' } })
  }
  expect((await bob!.ask(follow, { roomId })).data.target).toMatchObject({ userId: ann!.id, followState: 'MUTUAL' })
  expect((await eve!.ask(follow, { roomId })).code).toBe('ROOM_FORBIDDEN')

  const cleared = await ann!.ask(
    'query regionTransferPrecheck { regionTransferPrecheck(targetRegion: "elsewhere") { followsCleared } }',
  )
  expect(cleared.data.followsCleared).toBe(2)
})
