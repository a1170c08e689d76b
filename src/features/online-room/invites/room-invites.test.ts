import { expect, it } from 'vitest'
import { Container } from '#core/container.ts'
import { type Clipboard, clipboardProvider } from '#core/platform/clipboard.ts'
import { type ShareOutcome, shareSheetProvider } from '#core/platform/share.ts'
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

/** A room whose link comes when the test lets it. */
function invitation(isUsual: boolean, outcome: ShareOutcome = 'shared') {
  const container = new Container()
  let bring = (_: string) => {}
  const link = new Promise<string>((resolve) => {
    bring = resolve
  })
  const handed: string[] = []
  const writeText: Clipboard['writeText'] = async (text) => {
    handed.push(typeof text === 'string' ? 'copied' : 'copied as a promise')
    return Boolean(await text)
  }
  container.set(roomInviteServiceProvider, { requestFriendRoomInvite: () => link } as unknown as RoomInviteService)
  container.set(clipboardProvider, { writeText } as Clipboard)
  container.set(shareSheetProvider, {
    isUsual,
    async share() {
      handed.push('shared')
      return outcome
    },
  })
  const room = new RoomInvitation(container.get, 'room')
  room.start()
  return { room, handed, bring: () => bring('https://go.example/play/invite?t=1') }
}

it.each([
  ['by the share sheet of a phone', true, 'shared', ['shared'], false],
  ['by what the phone does in its place', true, 'copied', ['shared'], true],
  ['by the clipboard elsewhere', false, 'shared', ['copied'], true],
] as const)('is handed on %s', async (_, isUsual, outcome, ways, isCopied) => {
  const { room, handed, bring } = invitation(isUsual, outcome)
  bring()
  await Promise.resolve()
  await new Promise((done) => setTimeout(done))
  const sending = room.send()
  // In the tap itself: a moment later browsers refuse it.
  expect(handed).toEqual(ways)
  expect(await sending).toBe(isCopied)
})

it('is copied in the tap though the link is still on its way', async () => {
  const { room, handed, bring } = invitation(true)
  const sending = room.send()
  expect(handed).toEqual(['copied as a promise'])
  bring()
  expect(await sending).toBe(true)
})
