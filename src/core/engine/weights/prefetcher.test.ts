import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Events } from '../../events.ts'
import type { LifecycleState } from '../../platform/lifecycle.ts'
import type { WeightsCatalogue } from './catalogue.ts'
import type { OfflineWeightsEntry } from './manifest.ts'
import { OfflineWeightsPrefetcher } from './prefetcher.ts'
import type { ReceiveOptions } from './receive-file.ts'
import type { WeightsFiles } from './weights-files.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function foreground() {
  const states = new Events<LifecycleState>()
  return { states, lifecycle: { state: 'resumed' as const, listen: states.listen.bind(states) } }
}

it('begins again after a return to the app, though the backend still owes the last answer', async () => {
  const latest = vi.fn(() => new Promise(() => {}))
  const { states, lifecycle } = foreground()
  const files = { isAutomatic: async () => true } as WeightsFiles
  new OfflineWeightsPrefetcher({ latest } as unknown as WeightsCatalogue, files, lifecycle).start()
  await vi.advanceTimersByTimeAsync(10_000)
  states.emit('paused')
  states.emit('resumed')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(latest).toHaveBeenCalledTimes(2)
})

it('fetches each file once while the app is in front', async () => {
  const grades = ['a', 'b', 'a', 'c'].map((file) => ({ file }) as OfflineWeightsEntry)
  const fetched: string[] = []
  let isAutomatic = true
  const files = {
    isAutomatic: async () => isAutomatic,
    downloadOfflineWeights: ({ file }: OfflineWeightsEntry, { signal }: ReceiveOptions) =>
      new Promise<void>((resolve, reject) => {
        fetched.push(file)
        setTimeout(resolve, 1000)
        signal?.addEventListener('abort', reject)
      }),
  } as unknown as WeightsFiles
  const catalogue = { latest: async () => ({ version: '1', grades }) } as unknown as WeightsCatalogue
  const { states, lifecycle } = foreground()

  const stop = new OfflineWeightsPrefetcher(catalogue, files, lifecycle).start()
  await vi.advanceTimersByTimeAsync(9_999)
  expect(fetched).toEqual([])
  await vi.advanceTimersByTimeAsync(1_500)
  states.emit('paused')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetched).toEqual(['a', 'b'])
  states.emit('resumed')
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetched).toEqual(['a', 'b', 'a', 'b', 'c'])
  isAutomatic = false
  states.emit('resumed')
  await vi.advanceTimersByTimeAsync(60_000)
  isAutomatic = true
  states.emit('resumed')
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetched).toHaveLength(5)
})
