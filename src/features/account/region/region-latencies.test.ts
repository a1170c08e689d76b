import { observable, runInAction } from 'mobx'
import { expect, it, onTestFinished, vi } from 'vitest'
import { builtInEndpoints, type RegionEndpoints } from '#core/net/endpoints.ts'
import { RegionLatencies } from './region-latencies.ts'

it('measures also a region that turned up while others were measured', async () => {
  const region = (id: string) => ({ ...builtInEndpoints('https://a.example'), id })
  let answer = () => {}
  const answered = new Promise<void>((done) => {
    answer = done
  })
  const probe = () => answered.then(() => 5)
  const regions = observable({ knownRegionCandidates: [region('near')], probe }, { probe: false }, { deep: false })
  const latencies = new RegionLatencies(regions)
  onTestFinished(latencies.start())
  runInAction(() => {
    regions.knownRegionCandidates = [region('near'), region('far')]
  })
  answer()
  await expect.poll(() => [...latencies.times.keys()]).toEqual(['near', 'far'])
})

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
