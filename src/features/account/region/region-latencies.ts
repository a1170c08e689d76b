import { makeAutoObservable, reaction, runInAction } from 'mobx'
import type { RegionService } from '#core/net/regions.ts'

/** How far away each region of the backend is from here. */
export class RegionLatencies {
  /** Milliseconds by region; undefined for one that did not answer, nothing for one that was not asked yet. */
  times: ReadonlyMap<string, number | undefined> = new Map()
  isMeasuring = false

  constructor(private readonly regions: Pick<RegionService, 'knownRegionCandidates' | 'probe'>) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Measures the regions that are known, and again when others turn up. */
  start(): () => void {
    return reaction(() => this.regions.knownRegionCandidates, this.measure, { fireImmediately: true })
  }

  async measure() {
    if (this.isMeasuring) return
    this.isMeasuring = true
    await Promise.all(
      this.regions.knownRegionCandidates.map(async (region) => {
        const time = await this.regions.probe(region)
        runInAction(() => {
          this.times = new Map(this.times).set(region.id, time)
        })
      }),
    )
    runInAction(() => {
      this.isMeasuring = false
    })
    // Others have turned up meanwhile.
    if (this.regions.knownRegionCandidates.some(({ id }) => !this.times.has(id))) await this.measure()
  }
}
