import { expect, test } from 'vitest'
import { housePlayers } from '#core/house-players.ts'
import type { UserApi } from '#features/social/user-api.ts'
import { playerPictures } from './player-pictures.ts'

const users = {
  async publicPlayerProfile(userId: string) {
    if (userId === 'gone') throw new Error('There is no such player')
    return { userId, avatarUrl: `${userId}.webp` }
  },
} as unknown as UserApi

test.each([
  ['a person', 'bob', 'bob.webp'],
  ["one of the server's players", housePlayers[0]!.id, expect.stringContaining('robot-avatar-001')],
  ['somebody who has left', 'gone', undefined],
  ['a coach', undefined, undefined],
])('the poster of a game against %s shows what may be shown', async (_, white, picture) => {
  const viewer = { id: 'ann', avatarUrl: 'mine.webp' }
  expect(await playerPictures({ playerIds: { black: 'ann', white } }, viewer, users)).toEqual({
    black: 'mine.webp',
    white: picture,
  })
})
