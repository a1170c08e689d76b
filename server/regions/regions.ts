import { type Client, type Context, known } from '../context.ts'
import { passDoorFrom } from '../players/limits.ts'
import { findOtherRegion } from '../players/players.ts'
import type { Region } from '../region.ts'

export interface RegionEndpoint {
  readonly id: string
  readonly apiOrigin: string
  readonly wsUrl: string
  readonly probeUrl: string
}

export const originOf = ({ origin, port }: Region, { secure, host }: Client): string =>
  origin ?? `${secure ? 'https' : 'http'}://${host}:${port}`

/** How the caller reaches a region. */
export function endpointOf(region: Region, { client }: Context): RegionEndpoint {
  const apiOrigin = originOf(region, client)
  return {
    id: region.id,
    apiOrigin,
    wsUrl: `${apiOrigin.replace(/^http/, 'ws')}/graphql/ws`,
    probeUrl: `${apiOrigin}/healthz`,
  }
}

export const queries = {
  regionDiscovery: (_: unknown, context: Context) => ({
    recommended: endpointOf(context.region, context),
    candidates: context.region.all.map((region) => endpointOf(region, context)),
  }),

  myHomeRegion(_: unknown, context: Context) {
    known(context)
    return endpointOf(context.region, context)
  },

  async lookupAccountRegion({ input }: { input: { email?: string } }, context: Context) {
    const { region, client } = context
    await passDoorFrom(region, 'lookup', client)
    return endpointOf((await findOtherRegion(region, input.email ?? '')) ?? region, context)
  },
}
