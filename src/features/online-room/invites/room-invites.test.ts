import { expect, it } from 'vitest'
import { buildRoomInviteLink } from './room-invites.ts'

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
