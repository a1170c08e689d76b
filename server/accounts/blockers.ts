import type { Region } from '../region.ts'
import { isRecoverable, type Player } from './players.ts'

/** Why an account cannot move or be closed right now. */
export interface Blocker {
  readonly code: string
  readonly count?: number
  readonly availableAt?: Date
}

export const cooldownHours = 24
/** How long a region keeps what is left of an account that moved away. */
export const retentionHours = 24
const hour = 3_600_000

/** What keeps an account from moving to another region. */
export async function transferBlockers(region: Region, player: Player, target: Region | undefined): Promise<Blocker[]> {
  const blockers: Blocker[] = []
  if (!target || target === region) blockers.push({ code: 'TARGET_UNAVAILABLE' })
  if (player.state === 'TRANSFERRING') blockers.push({ code: 'TRANSFER_IN_PROGRESS' })
  const availableAt = new Date((player.arrived_at?.getTime() ?? 0) + cooldownHours * hour)
  if (availableAt > new Date()) blockers.push({ code: 'COOLDOWN', availableAt })
  if (!(await isRecoverable(region, player))) blockers.push({ code: 'ACCOUNT_NOT_RECOVERABLE' })
  return blockers
}

/** What keeps an account from being deleted. */
export function deletionBlockers(player: Player): Blocker[] {
  const isMoving = player.state === 'TRANSFERRING' || player.state === 'MOVED'
  return isMoving ? [{ code: 'TRANSFER_IN_PROGRESS' }] : []
}
