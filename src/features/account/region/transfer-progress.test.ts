import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '#core/events.ts'
import { noAnswer, refusal, testBackend } from '#core/net/test-backend.ts'
import { memorySecureStore } from '#core/platform/secure-store.ts'
import { PendingRegionTransfer } from './pending-transfer.ts'
import { RegionTransferService, type RegionTransferStatus } from './region-transfer.ts'
import { RegionTransferProgress } from './transfer-progress.ts'

const target = { id: 'us-west', apiOrigin: 'https://us.kaloran.example', wsUrl: 'wss://us.kaloran.example/graphql/ws' }

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/** A move on its way, and what the app does about it, in order. */
async function follow(
  regionTransferStatus: (token: string) => Promise<RegionTransferStatus>,
  completeTransferSignIn = async (_code: string) => {},
) {
  const accountTransferring = new Events<void>()
  const pending = new PendingRegionTransfer(memorySecureStore(), { accountTransferring })
  pending.start()
  await pending.savePendingTransfer('token', target, 'id')
  const done: string[] = []
  const progress = new RegionTransferProgress(
    pending,
    { regionTransferStatus },
    {
      async completeTransferSignIn(code) {
        done.push(`sign in with ${code}`)
        await completeTransferSignIn(code)
      },
      async logout() {
        done.push('sign out')
        accountTransferring.emit()
        throw new Error('refused')
      },
    },
    {
      async apply({ id }) {
        done.push(`go to ${id}`)
        return true
      },
    },
  )
  const stop = progress.start()
  await vi.advanceTimersByTimeAsync(0)
  return { progress, pending, done, stop }
}

it.each<[string, RegionTransferStatus, string[]]>([
  ['signs in where it arrives', { phase: 'done', handoffCode: 'c' }, ['go to us-west', 'sign in with c']],
  [
    'takes the region that the backend names',
    { phase: 'done', handoffCode: 'c', targetRegion: { ...target, id: 'eu' } },
    ['go to eu', 'sign in with c'],
  ],
  ['signs out when there is nothing to sign in with', { phase: 'done' }, ['go to us-west', 'sign out']],
])('%s', async (_, status, expected) => {
  const { done, pending } = await follow(async () => status)
  expect(done).toEqual(expected)
  expect(pending.isActive).toBe(false)
})

it('signs out when the new region does not let the player in', async () => {
  const { done, pending } = await follow(
    async () => ({ phase: 'done', handoffCode: 'old' }),
    async () => {
      throw new Error('HANDOFF_INVALID')
    },
  )
  expect(done).toEqual(['go to us-west', 'sign in with old', 'sign out'])
  expect(pending.isActive).toBe(false)
})

it('tries again when the answer of the new region is lost', async () => {
  const answers = [noAnswer]
  const { done, pending } = await follow(
    async () => ({ phase: 'done', handoffCode: 'c' }),
    async () => {
      const lost = answers.pop()
      if (lost) throw lost
    },
  )
  await vi.advanceTimersByTimeAsync(6000)
  expect(done).toEqual(['go to us-west', 'sign in with c', 'go to us-west', 'sign in with c'])
  expect(pending.isActive).toBe(false)
})

it('signs in once, also when the page is opened anew meanwhile', async () => {
  const { progress, done } = await follow(
    async () => ({ phase: 'done', handoffCode: 'c' }),
    () => new Promise(() => {}),
  )
  progress.start()
  await vi.advanceTimersByTimeAsync(6000)
  expect(done).toEqual(['go to us-west', 'sign in with c'])
})

it('asks again after failures, one question at a time, until the page is left', async () => {
  const answers = [Promise.reject(new Error('offline')), new Promise<never>(() => {})]
  const ask = vi.fn(() => answers.shift() ?? Promise.resolve<RegionTransferStatus>({ phase: 'moving' }))
  const { stop } = await follow(ask)
  expect(ask).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(6000)
  expect(ask).toHaveBeenCalledTimes(2)
  stop()
  expect(vi.getTimerCount()).toBe(0)
})

it('tells why the account stayed, and lets the player out although the account is still locked', async () => {
  const ask = vi.fn(async (): Promise<RegionTransferStatus> => ({ phase: 'failed' }))
  const { progress, pending, done } = await follow(ask)
  await vi.advanceTimersByTimeAsync(6000)
  expect(ask).toHaveBeenCalledOnce()
  expect(progress).toMatchObject({ failureCode: 'UNKNOWN', isFollowing: false })
  await progress.signInAgain()
  expect(done).toEqual(['sign out'])
  expect(pending.isActive).toBe(false)
})

it('gives up a move that the backend no longer knows', async () => {
  const { api } = testBackend(() => refusal('TRANSFER_NOT_FOUND'))
  const pending = new PendingRegionTransfer(memorySecureStore(), api)
  const { done } = await follow((token) => new RegionTransferService(api, pending).regionTransferStatus(token))
  expect(done).toEqual(['sign out'])
})
