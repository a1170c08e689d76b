import { beforeEach, expect, it, vi } from 'vitest'
import { ApiRequestError } from '#core/net/failure.ts'
import type { InviteInfo } from '#features/account/invites/invite-service.ts'
import { InviteClaim } from './invite-claim.ts'

const claimInvite = vi.fn()
const clearPendingInviteCode = vi.fn(async () => {})
const show = vi.fn()
beforeEach(() => void vi.resetAllMocks())

const newcomer: InviteInfo = {
  code: 'MYQWNCDE',
  link: '',
  canInvite: true,
  claimDeadline: new Date(Date.now() + 60_000),
  invites: [],
}
const claimFor = () => new InviteClaim({ claimInvite }, { clearPendingInviteCode }, { show })
const refusal = (code: string, reason?: string) =>
  new ApiRequestError(
    'badResponse',
    code,
    { path: '/graphql', headers: {}, body: { operationName: '', query: '', variables: {} } },
    { status: 400, headers: {}, body: { code, extensions: { code, reason } } },
  )

it.each([
  ['a good code while there is time', 'abcd-efgh', newcomer, true, false],
  ['the own code', 'myqwncde', newcomer, false, true],
  ['a code after the time', 'ABCDEFGH', { ...newcomer, claimDeadline: new Date(Date.now() - 1) }, false, true],
  [
    'a code when somebody has invited already',
    'ABCDEFGH',
    { ...newcomer, invitedBy: { displayName: 'Mei' } },
    false,
    true,
  ],
  ['what is no code', 'ABC', newcomer, false, false],
])('a link that brings %s', (_, code, info, isOffered, isForgotten) => {
  const claim = claimFor()
  claim.offer(code, info)
  expect(claim.isOpen).toBe(isOffered)
  expect(clearPendingInviteCode).toHaveBeenCalledTimes(isForgotten ? 1 : 0)
  claim.close()
  claim.offer(code, info)
  expect(claim.isOpen).toBe(false)
})

it('sends a code in its plain form, and nothing that is none', async () => {
  const claim = claimFor()
  claim.open('ABCDEFG')
  await claim.submit()
  expect([claim.isWrong, claim.isOpen]).toEqual([true, true])
  claim.setCode('abcd efgh')
  await claim.submit()
  expect(claimInvite).toHaveBeenCalledWith('ABCDEFGH')
  expect(show).toHaveBeenCalledWith('inviteCodeAdded')
  expect(clearPendingInviteCode).toHaveBeenCalled()
})

it.each([
  [refusal('INVITE_CODE_INVALID'), 'thatInviteCodeDoesntLookRight', true],
  [refusal('INVITE_NOT_ELIGIBLE', 'OWN_CODE'), 'youCantUseYourOwnInvite', true],
  [refusal('INVITE_NOT_ELIGIBLE', 'TEST_ACCOUNT'), 'thisAccountCantUseAnInvite', true],
  [refusal('FEATURE_DISABLED'), 'theInviteProgramHasEnded', true],
  [refusal('RATE_LIMITED'), 'tooManyTriesPleaseTryAgain', false],
])('after a refusal (%s) it says %s', async (error, message, isForgotten) => {
  claimInvite.mockRejectedValue(error)
  const claim = claimFor()
  claim.open('ABCDEFGH')
  await claim.submit()
  expect(show).toHaveBeenCalledWith(message)
  expect(clearPendingInviteCode).toHaveBeenCalledTimes(isForgotten ? 1 : 0)
})
