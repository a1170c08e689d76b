import { observable, runInAction } from 'mobx'
import { provider } from '../container.ts'
import { isJsonMap, trimmedText } from '../json.ts'
import { type Preferences, preferencesProvider } from '../platform/preferences.ts'
import { buildSettings } from './build-settings.ts'
import { environmentOfUrl, isHostInDomain, parseUrl, registrableDomain } from './hosts.ts'

/** Where one region of the backend answers. */
export interface RegionEndpoints {
  readonly id: string
  /** Without a slash at the end. */
  readonly apiOrigin: string
  readonly wsUrl: string
  readonly probeUrl?: string
}

const regionId = /^[a-z][a-z0-9]*(-[a-z0-9]+)*$/

/** The endpoints in a JSON value, or undefined when they are not usable. */
export function parseRegionEndpoints(value: unknown): RegionEndpoints | undefined {
  if (!isJsonMap(value)) return undefined
  const id = trimmedText(value.id) ?? ''
  const apiOrigin = trimmedText(value.apiOrigin) ?? ''
  const wsUrl = trimmedText(value.wsUrl) ?? ''
  const probeUrl = trimmedText(value.probeUrl)
  if (!regionId.test(id) || id.length > 32) return undefined
  if (!hasForm(apiOrigin, 'https:', 'http:') || !hasForm(wsUrl, 'wss:', 'ws:')) return undefined
  return { id, apiOrigin: apiOrigin.replace(/\/$/, ''), wsUrl, ...(probeUrl && { probeUrl }) }
}

function hasForm(text: string, ...protocols: readonly string[]): boolean {
  const url = parseUrl(text)
  return url !== undefined && protocols.includes(url.protocol) && url.hostname !== ''
}

function sameEndpoints(a: RegionEndpoints, b: RegionEndpoints): boolean {
  return a.id === b.id && a.apiOrigin === b.apiOrigin && a.wsUrl === b.wsUrl
}

/** The endpoints that the build knows, before a region is chosen. */
export function builtInEndpoints(apiOrigin: string, wsUrl = '', probeUrl = ''): RegionEndpoints {
  return {
    id: '',
    apiOrigin: apiOrigin.replace(/\/$/, ''),
    wsUrl: wsUrl || webSocketUrlOf(apiOrigin),
    ...(probeUrl && { probeUrl }),
  }
}

/** An Android emulator reaches its development machine under this address. */
const emulatorHost = '10.0.2.2'

function webSocketUrlOf(apiOrigin: string): string {
  const url = parseUrl(apiOrigin)
  const port = url?.port === '4100' ? '4101' : url?.port
  return `${url?.protocol === 'https:' ? 'wss' : 'ws'}://${url?.hostname || emulatorHost}${port ? `:${port}` : ''}/graphql/ws`
}

export const defaultRegionEndpoints = builtInEndpoints(
  buildSettings.apiOrigin,
  buildSettings.wsUrl,
  buildSettings.probeUrl,
)

/** Whether endpoints from a file or an answer may take the place of the built-in ones: they must be of the same house. */
export function isAcceptableStoredEndpoints(builtIn: RegionEndpoints, candidate: RegionEndpoints): boolean {
  if (environmentOfUrl(builtIn.apiOrigin) !== environmentOfUrl(candidate.apiOrigin)) return false
  const home = parseUrl(builtIn.apiOrigin)
  if (home?.protocol !== 'https:') return true
  const domain = registrableDomain(home.hostname)
  const isInside = (address: string, protocol: string) => {
    const url = parseUrl(address)
    return url?.protocol === protocol && isHostInDomain(url.hostname, domain)
  }
  return (
    isInside(candidate.apiOrigin, 'https:') &&
    isInside(candidate.wsUrl, 'wss:') &&
    (candidate.probeUrl === undefined || isInside(candidate.probeUrl, 'https:'))
  )
}

const endpointKey = 'app.home_region_endpoint.v1'
const idKey = 'app.home_region_id.v1'

/** The region that every request and the live connection use; observable. */
export class CurrentRegionEndpoints {
  private readonly current

  /** A stored or applied region stands: the start need not look for one. */
  isHomeKnown = false

  /** What this window has last read or written. */
  private stored: string | undefined

  constructor(
    private readonly preferences: Preferences,
    private readonly builtIn = defaultRegionEndpoints,
  ) {
    this.current = observable.box(builtIn, { deep: false })
  }

  get value(): RegionEndpoints {
    return this.current.get()
  }

  /** Answers whether the endpoints are now the current ones. */
  async apply(endpoints: RegionEndpoints): Promise<boolean> {
    if (sameEndpoints(endpoints, this.value)) return true
    if (!this.accept(endpoints)) return false
    try {
      const text = JSON.stringify(endpoints)
      await this.preferences.write(endpointKey, text)
      this.stored = text
      await this.preferences.write(idKey, endpoints.id)
    } catch {
      // The region holds for this run; the next start looks for it again.
    }
    return true
  }

  /**
   * Takes up the region of the last run, or one to which another window has gone since: the tokens, which all windows
   * share, are worth something only there.
   */
  async restore(): Promise<void> {
    try {
      const text = await this.preferences.readText(endpointKey)
      if (text === undefined || text === this.stored) return
      this.stored = text
      const endpoints = parseRegionEndpoints(JSON.parse(text))
      if (endpoints) this.accept(endpoints)
    } catch {
      // An unreadable region is none.
    }
  }

  private accept(endpoints: RegionEndpoints): boolean {
    if (endpoints.id === '' || !isAcceptableStoredEndpoints(this.builtIn, endpoints)) return false
    this.isHomeKnown = true
    runInAction(() => this.current.set(endpoints))
    return true
  }
}

export const currentRegionEndpoints = provider((get) => new CurrentRegionEndpoints(get(preferencesProvider)))
