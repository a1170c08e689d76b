import { useState } from 'react'
import { Container } from '#core/container.ts'
import type { RegionEndpoints } from '#core/net/endpoints.ts'
import AccountTransferringPage from '#features/account/region/account-transferring-page.tsx'
import { pendingRegionTransferProvider } from '#features/account/region/pending-transfer.ts'
import {
  type RegionTransferPrecheck,
  type RegionTransferService,
  type RegionTransferStatus,
  regionTransferServiceProvider,
} from '#features/account/region/region-transfer.ts'
import RegionTransferPage from '#features/account/region/region-transfer-page.tsx'
import { Stage } from './stage.tsx'

const query = new URLSearchParams(location.search)
const target: RegionEndpoints = { id: 'us-west', apiOrigin: 'http://localhost', wsUrl: 'ws://localhost' }

const free: RegionTransferPrecheck = {
  allowed: true,
  blockers: [],
  cooldownHours: 24,
  sourceRetentionHours: 24,
  followsCleared: 12,
  blocksCleared: 1,
  groupMembershipsCleared: 2,
}

const blockers = [
  { code: 'COOLDOWN', availableAt: new Date(2026, 4, 17, 18, 5) },
  { code: 'ACCOUNT_NOT_RECOVERABLE' },
  { code: 'GROUP_OWNER' },
  { code: 'ACTIVE_GAME' },
  { code: 'PENDING_ORDER' },
]

const statuses: Readonly<Record<string, RegionTransferStatus>> = {
  moving: { phase: 'moving', estimatedSecondsRemaining: 42 },
  failed: { phase: 'failed', errorCode: 'TARGET_UNAVAILABLE' },
}

function makeContainer(status: RegionTransferStatus | undefined) {
  const container = new Container()
  const transfers: Partial<RegionTransferService> = {
    transferTo: () => ({
      preview: async () => (query.has('blocked') ? { ...free, allowed: false, blockers } : free),
      request: async () => {},
    }),
    regionTransferStatus: async () => status!,
  }
  const pending = container.get(pendingRegionTransferProvider)
  pending.statusToken = status && 'token'
  return container.set(regionTransferServiceProvider, transfers as RegionTransferService)
}

/** "/dev.html?regions&blocked"; "&move=moving", "failed" and "elsewhere" show the page that waits. */
export default function RegionsStage() {
  const move = query.get('move')
  const [container] = useState(() => makeContainer(statuses[move ?? '']))
  return (
    <Stage container={container}>{move ? <AccountTransferringPage /> : <RegionTransferPage target={target} />}</Stage>
  )
}
