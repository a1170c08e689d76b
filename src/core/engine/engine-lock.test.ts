import { expect, it } from 'vitest'
import { EngineLock } from './engine-lock.ts'
import { OfflineAiEngineLeaseCancelledException } from './exceptions.ts'

const settled = () => new Promise((resolve) => setTimeout(resolve))

it('serves one after another, in the order of their coming', async () => {
  const lock = new EngineLock()
  const served: string[] = []
  const take = async (name: string, signal?: AbortSignal) => {
    const lease = await lock.acquire(signal)
    served.push(name)
    return lease
  }
  const leave = new AbortController()
  const first = await take('first')
  const [a, b, c] = [take('A'), take('B', leave.signal), take('C')]
  await settled()
  expect(served).toEqual(['first'])

  leave.abort()
  await expect(b).rejects.toThrow(OfflineAiEngineLeaseCancelledException)
  first.release()
  first.release()
  await settled()
  expect(served).toEqual(['first', 'A'])
  ;(await a).release()
  ;(await c).release()
  await take('last')
  expect(served).toEqual(['first', 'A', 'C', 'last'])
})

it('refuses who has already given up, though it is free', async () => {
  await expect(new EngineLock().acquire(AbortSignal.abort())).rejects.toThrow(OfflineAiEngineLeaseCancelledException)
})
