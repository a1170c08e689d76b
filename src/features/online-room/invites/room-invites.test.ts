import { expect, it } from 'vitest'
import { Container } from '#core/container.ts'
import { type Clipboard, clipboardProvider } from '#core/platform/clipboard.ts'
import {
  buildRoomInviteLink,
  RoomInvitation,
  type RoomInviteService,
  roomInviteServiceProvider,
} from './room-invites.ts'

const token = '01MB_-'.repeat(10)

it('leads to the room in its region', () => {
  expect(buildRoomInviteLink(token, 'sg-main', 'https://go.example')).toBe(
    `https://go.example/play/invite?t=${token}&r=sg-main`,
  )
  expect(buildRoomInviteLink(token, '', 'https://go.example')).toBe(`https://go.example/play/invite?t=${token}`)
})

it.each(['', 'short', `${token}&r=elsewhere`, token.repeat(9)])('makes no link of %j', (broken) => {
  expect(() => buildRoomInviteLink(broken, 'sg-main', 'https://go.example')).toThrow('Invalid')
})

it.each([
  ['in the tap itself, where the link is there already', true, 'copied'],
  ['also while the link is still on its way', false, 'copied as a promise'],
])('is copied %s', async (_, isThere, way) => {
  const container = new Container()
  let bring = (_: string) => {}
  const link = new Promise<string>((resolve) => {
    bring = resolve
  })
  const ways: string[] = []
  const writeText: Clipboard['writeText'] = async (text) => {
    ways.push(typeof text === 'string' ? 'copied' : 'copied as a promise')
    return Boolean(await text)
  }
  container.set(roomInviteServiceProvider, { requestFriendRoomInvite: () => link } as unknown as RoomInviteService)
  container.set(clipboardProvider, { writeText } as Clipboard)
  const room = new RoomInvitation(container.get, 'room')
  room.start()
  if (isThere) bring('https://go.example/play/invite?t=1')
  await new Promise((done) => setTimeout(done))
  const copying = room.copy()
  // A moment later browsers refuse it.
  expect(ways).toEqual([way])
  bring('https://go.example/play/invite?t=1')
  expect(await copying).toBe(true)
})
