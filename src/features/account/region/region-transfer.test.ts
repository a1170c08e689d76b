import { expect, it } from 'vitest'
import { accessToken, refusal, type TestAnswer, testBackend } from '#core/net/test-backend.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'
import { PendingRegionTransfer } from './pending-transfer.ts'
import { RegionTransferException, RegionTransferService } from './region-transfer.ts'

const target = { id: 'us-west', apiOrigin: 'https://us.kaloran.example', wsUrl: 'wss://us.kaloran.example/graphql/ws' }

async function serviceAnsweredWith(answer: TestAnswer) {
  const { api, sent } = testBackend(() => answer)
  await api.tokens.saveTokens(accessToken({ exp: 9_999_999_999 }), 'refresh')
  const pending = new PendingRegionTransfer(memorySecureStore(), api)
  return { service: new RegionTransferService(api, pending), pending, sent }
}

it('counts a day and nothing lost where the precheck is silent', async () => {
  const blockers = [{ code: 'COOLDOWN', availableAt: '2026-01-02T03:04:05Z' }, { availableAt: 'soon' }, 7]
  const { service } = await serviceAnsweredWith({ data: { regionTransferPrecheck: { allowed: 'yes', blockers } } })
  expect(await service.regionTransferPrecheck('us-west')).toEqual({
    allowed: false,
    blockers: [
      { code: 'COOLDOWN', availableAt: new Date('2026-01-02T03:04:05Z') },
      { code: 'BLOCKED_DATA' },
      { code: 'BLOCKED_DATA' },
    ],
    cooldownHours: 24,
    sourceRetentionHours: 24,
    followsCleared: 0,
    blocksCleared: 0,
    groupMembershipsCleared: 0,
  })
})

it('keeps an accepted move, which only its status token names', async () => {
  const { service, pending, sent } = await serviceAnsweredWith({
    data: {
      requestRegionTransfer: { transferId: '7', statusToken: 'secret' },
      regionTransferStatus: { phase: 'LOST' },
    },
  })
  await service.requestRegionTransfer(target, { password: ' as typed ' })
  expect(sent[0]?.variables).toEqual({ input: { targetRegion: 'us-west', password: ' as typed ' } })
  expect(pending).toMatchObject({ statusToken: 'secret', target, isActive: true })

  expect(await service.regionTransferStatus('secret')).toEqual({ phase: 'failed' })
  expect(sent.map(({ headers }) => 'Authorization' in headers)).toEqual([true, false])
})

it.each<[TestAnswer, RegionTransferException]>([
  [
    refusal('REGION_TRANSFER_BLOCKED', { blockers: [{ code: 'GROUP_OWNER' }] }),
    new RegionTransferException('REGION_TRANSFER_BLOCKED', [{ code: 'GROUP_OWNER' }]),
  ],
  [refusal('CURRENT_PASSWORD_INVALID'), new RegionTransferException('CURRENT_PASSWORD_INVALID')],
  [503, new RegionTransferException('UNKNOWN')],
])('tells why a move is refused', async (answer, expected) => {
  const { service, pending } = await serviceAnsweredWith(answer)
  await expect(service.requestRegionTransfer(target, { password: 'p' })).rejects.toEqual(expected)
  expect(pending.isActive).toBe(false)
})
