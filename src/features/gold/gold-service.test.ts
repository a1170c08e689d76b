import { expect, test } from 'vitest'
import type { JsonMap } from '#core/json.ts'
import { testBackend } from '#core/net/test-backend.ts'
import { GoldService } from './gold-service.ts'

const entry = (version: number) => ({
  id: `${version}`,
  delta: '5',
  walletVersion: version,
  entryType: 'REWARD',
  sourceRef: 'problem',
  createdAt: '2027-01-02T10:00:00Z',
})

const unknown = {
  errors: [{ message: "Field 'coachGoldHistory' is unknown", extensions: { classification: 'ValidationError' } }],
}

test('an older backend tells of coins by its ledger, and is asked for nothing else from then on', async () => {
  const { api, sent } = testBackend(({ operationName, variables }): JsonMap => {
    if (operationName === 'coachGoldHistory') return unknown
    const versions = variables.before === null ? Array.from({ length: 20 }, (_, place) => 23 - place) : [3, 2, 1]
    return { data: { coachGoldLedger: versions.map(entry) } }
  })
  const session = { viewer: { id: 'ann' } as { id: string } }
  const gold = new GoldService(api, session as never)
  const first = await gold.history()
  const second = await gold.history(first.next)
  expect([first.entries.length, first.next, second.entries.length, second.next]).toEqual([20, '4', 3, undefined])
  expect(sent.map(({ operationName, variables }) => [operationName, variables.before])).toEqual([
    ['coachGoldHistory', null],
    ['coachGoldLedger', null],
    ['coachGoldLedger', 4],
  ])
  session.viewer = { id: 'bo' }
  await expect(gold.history('4')).rejects.toThrow('coachGoldHistory')
})

test.each<[unknown, number?]>([[7, 7], [7.9, 7], ['7', 7], ['x'], [undefined]])(
  'a balance of %j is %j',
  async (balance, read) => {
    const { api } = testBackend(() => ({ data: { initializeCoachGoldWallet: { wallet: { balance } } } }))
    const answer = new GoldService(api, { viewer: undefined }).balance()
    await (read === undefined ? expect(answer).rejects.toThrow('balance') : expect(answer).resolves.toBe(read))
  },
)
