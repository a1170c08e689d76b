import { expect, it, vi } from 'vitest'
import { builtInEndpoints, type RegionEndpoints } from '#core/net/endpoints.ts'
import { RegionLatencies } from './region-latencies.ts'

it('shows each answer as it comes, and measures once at a time', async () => {
  const regions = ['near', 'far', 'gone'].map((id) => ({ ...builtInEndpoints('https://a.example'), id }))
  const answers = new Map<string, (time?: number) => void>()
  const probe = vi.fn(({ id }: RegionEndpoints) => new Promise<number | undefined>((answer) => answers.set(id, answer)))
  const latencies = new RegionLatencies({ knownRegionCandidates: regions, probe })
  const stop = latencies.start()
  void latencies.measure()
  expect(probe).toHaveBeenCalledTimes(3)

  answers.get('near')?.(12.7)
  answers.get('gone')?.(undefined)
  const early = new Map([
    ['near', 12.7],
    ['gone', undefined],
  ])
  await expect.poll(() => latencies.times).toEqual(early)
  expect(latencies.isMeasuring).toBe(true)
  answers.get('far')?.(300)
  await expect.poll(() => latencies.isMeasuring).toBe(false)
  stop()
})
