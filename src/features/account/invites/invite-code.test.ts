import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { memoryPreferences } from '#core/platform/preferences.ts'
import { normalizeInviteCode } from './invite-code.ts'
import { PendingInvite } from './pending-invite.ts'

it.each([
  [' abcd-efgh ', 'ABCDEFGH'],
  ['2345 67-89', '23456789'],
  ['ABCDEFG', undefined],
  ['ABCDEFGHJ', undefined],
  ['ABCDEFGI', undefined],
  ['ABCDEFG0', undefined],
  ['', undefined],
  [undefined, undefined],
])('reads the invite code %j as %j', (text, code) => {
  expect(normalizeInviteCode(text)).toBe(code)
})

const now = new Date('2026-03-10T12:00:00Z').getTime()
const day = 86_400_000

beforeEach(() => void vi.useFakeTimers({ now }))
afterEach(() => void vi.useRealTimers())

it.each([
  ['for a week', now - 7 * day, 'ABCDEFGH', true],
  ['no longer', now - 7 * day - 1, undefined, false],
  ['not when it comes from the future', now + 1, undefined, false],
])('keeps the code of a link: %s', async (_, savedAt, code, isKept) => {
  const preferences = memoryPreferences({
    'invite.pending_code.v1': 'abcd-efgh',
    'invite.pending_saved_at.v1': savedAt,
  })
  expect(await new PendingInvite(preferences).readPendingInviteCode()).toBe(code)
  expect(await preferences.keys()).toHaveLength(isKept ? 2 : 0)
})
