import { expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'
import { PendingRegionTransfer } from './pending-transfer.ts'

const target = { id: 'us-west', apiOrigin: 'https://us.example', wsUrl: 'wss://us.example/ws' }

it('follows a move over a restart, until it ends', async () => {
  const secrets = memorySecureStore()
  const afterRestart = async () => {
    const transfer = new PendingRegionTransfer(secrets, { accountTransferring: new Events<void>() })
    await transfer.restorePendingTransfer()
    return transfer
  }
  await (await afterRestart()).savePendingTransfer('token', target, 'id')
  const restored = await afterRestart()
  expect(restored).toMatchObject({ statusToken: 'token', target, isActive: true })
  await restored.clearPendingTransfer()
  expect(await afterRestart()).toMatchObject({ statusToken: undefined, isActive: false })
})

it.each([
  ['{"statusToken":"t","target":{"id":"?"}}', 't'],
  ['[]', undefined],
  ['{', undefined],
])('reads what it can of %s', async (stored, statusToken) => {
  const secrets = memorySecureStore({ 'app.region_transfer.pending.v1': stored })
  const transfer = new PendingRegionTransfer(secrets, { accountTransferring: new Events<void>() })
  await transfer.restorePendingTransfer()
  expect(transfer).toMatchObject({ statusToken, target: undefined })
})

it('hears of a move that another device has started', async () => {
  const accountTransferring = new Events<void>()
  const secrets = memorySecureStore()
  const remove = vi.spyOn(secrets, 'remove')
  const transfer = new PendingRegionTransfer(secrets, { accountTransferring })
  transfer.start()
  await transfer.clearPendingTransfer()
  expect(remove).not.toHaveBeenCalled()
  accountTransferring.emit()
  expect(transfer.accountTransferring).toBe(true)
  await transfer.savePendingTransfer('token', target, 'id')
  accountTransferring.emit()
  expect(transfer.accountTransferring).toBe(false)
})
