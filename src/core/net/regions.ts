import { observable, runInAction } from 'mobx'
import { provider } from '../container.ts'
import { jsonMapOrEmpty, optionalList } from '../json.ts'
import { type ApiClient, apiClientProvider } from './api-client.ts'
import { gql, type Operation } from './document.ts'
import { parseRegionEndpoints, type RegionEndpoints } from './endpoints.ts'
import { runGraphQlRequest } from './request.ts'

const endpoints = 'id apiOrigin wsUrl probeUrl'

const regionDiscovery = gql`query regionDiscovery {
  regionDiscovery { recommended { ${endpoints} } candidates { ${endpoints} } }
}`

const myHomeRegion = gql`query myHomeRegion { myHomeRegion { ${endpoints} } }`

const lookupAccountRegion = gql`query lookupAccountRegion($email: String) {
  lookupAccountRegion(input: { kind: EMAIL, email: $email }) { ${endpoints} }
}`

/** Milliseconds until a region answered, or undefined when it did not. */
export type RegionProbe = (region: RegionEndpoints) => Promise<number | undefined>

const probeLimit = 3000
/** Times that differ by less say nothing. */
const sameMs = 20

const probeRegionLatency: RegionProbe = async ({ apiOrigin, probeUrl }) => {
  const limit = new AbortController()
  const timer = setTimeout(() => limit.abort(), probeLimit)
  const url = probeUrl ?? `${apiOrigin}/healthz`
  const start = performance.now()
  try {
    const response = await fetch(url, { cache: 'no-store', signal: limit.signal })
    const time = performance.now() - start
    // The browser notes an answer once it is whole.
    await response.arrayBuffer()
    return response.status < 500 ? (timeUnderWay(url, start) ?? time) : undefined
  } catch {
    return undefined
  } finally {
    clearTimeout(timer)
  }
}

/** Without the wait for a free connection: a page that still loads keeps all those to its own region busy. */
function timeUnderWay(url: string, start: number): number | undefined {
  const noted = performance.getEntriesByName(url, 'resource').at(-1) as PerformanceResourceTiming | undefined
  return noted && noted.startTime >= start && noted.responseStart > 0
    ? noted.responseStart - noted.requestStart
    : undefined
}

/** Finds out which region of the backend serves this person. */
export class RegionService {
  private readonly candidates = observable.box<readonly RegionEndpoints[]>([], { deep: false })

  constructor(
    private readonly api: ApiClient,
    readonly probe: RegionProbe = probeRegionLatency,
  ) {}

  /** What the last discovery offered. */
  get knownRegionCandidates(): readonly RegionEndpoints[] {
    return this.candidates.get()
  }

  /**
   * Learns at start-up which regions there are, and chooses one unless the last run's stands. Who has no account yet
   * and follows an invitation gets the region that it leads to: people meet only inside of one.
   */
  async discoverRegion(hasAccessToken: boolean, invitedTo?: string): Promise<void> {
    const { region } = this.api
    const before = region.value
    if (!region.isHomeKnown && hasAccessToken) await this.refreshHomeRegion()
    try {
      const { recommended, candidates } = await runGraphQlRequest(this.api, regionDiscovery, {
        parse: readDiscovery,
        auth: false,
      })
      runInAction(() => this.candidates.set(candidates))
      if (hasAccessToken) return
      const inviting = candidates.find(({ id }) => id === invitedTo)
      if (inviting && region.value === before) await region.apply(inviting)
      if (region.isHomeKnown) return
      const fastest = candidates.length > 1 ? await this.pickFastestRegion(candidates) : candidates[0]
      const chosen = fastest ?? recommended
      // A sign-in may have found the account's own region meanwhile.
      if (chosen && !region.isHomeKnown) await region.apply(chosen)
    } catch (error) {
      console.warn(`Region discovery failed: ${error}`)
    }
  }

  /** Follows the signed-in person to the region that keeps the account. */
  async refreshHomeRegion(): Promise<void> {
    try {
      await this.follow(myHomeRegion)
    } catch {
      // The current region goes on serving.
    }
  }

  /** Looks for the account's region before a sign-in, where there is more than one. */
  async lookupRegionForEmail(address: string): Promise<void> {
    const email = address.trim()
    if (!email || this.knownRegionCandidates.length === 1) return
    try {
      await this.follow(lookupAccountRegion, { email })
    } catch (error) {
      console.warn(`Account region lookup failed: ${error}`)
    }
  }

  /** The fastest of the regions, the first where it makes no difference; undefined when none answers. */
  async pickFastestRegion(regions: readonly RegionEndpoints[]): Promise<RegionEndpoints | undefined> {
    const times = await Promise.all(regions.map(this.probe))
    const shortest = Math.min(...times.map((time) => time ?? Number.POSITIVE_INFINITY))
    const hosts = regions.map(({ apiOrigin }) => new URL(apiOrigin).hostname)
    const nearestHost = hosts[times.indexOf(shortest)]
    return regions.find((_, index) => {
      const time = times[index]
      return time !== undefined && (time < shortest + sameMs || hosts[index] === nearestHost)
    })
  }

  private async follow(operation: Operation, account?: { readonly email: string }): Promise<void> {
    const region = await runGraphQlRequest(this.api, operation, {
      ...(account && { variables: account }),
      parse: parseRegionEndpoints,
      auth: !account,
    })
    if (region) await this.api.region.apply(region)
  }
}

function readDiscovery(value: unknown) {
  const { recommended, candidates } = jsonMapOrEmpty(value)
  return {
    recommended: parseRegionEndpoints(recommended),
    candidates: (optionalList(candidates) ?? []).flatMap((candidate) => parseRegionEndpoints(candidate) ?? []),
  }
}

export const regionServiceProvider = provider((get) => new RegionService(get(apiClientProvider)))
