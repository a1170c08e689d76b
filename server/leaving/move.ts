import { createHmac } from 'node:crypto'
import { ulid } from '#core/ids.ts'
import type { Client } from '../context.ts'
import { logEvent, logFault } from '../log.ts'
import { addressKey, getPlayer, type Player } from '../players/players.ts'
import { endSessions, openSession } from '../players/sessions.ts'
import { sameBytes } from '../players/tokens.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { roomsOf } from '../rooms/all.ts'
import { stopWaiting } from '../rooms/seating.ts'
import { moving } from './belongings.ts'
import { transferBlockers } from './blockers.ts'

interface Transfer {
  readonly id: string
  readonly player_id: string
  readonly target: string
  readonly phase: 'QUEUED' | 'MOVING' | 'DONE' | 'FAILED'
  readonly error_code: string | null
}

const handoffHours = 24

/** An id that only we could have made: whoever shows it need not be signed in. */
function ticket(id: string, use: 'status' | 'handoff', region: Region): string {
  return `${id}.${createHmac('sha256', region.keys.codes).update(`${use}:${id}`).digest('base64url')}`
}

function readTicket(text: string, use: 'status' | 'handoff', region: Region): string | undefined {
  const [id = ''] = text.split('.')
  return sameBytes(Buffer.from(text), Buffer.from(ticket(id, use, region))) ? id : undefined
}

/** Locks the account and begins to move it. */
export async function requestTransfer(region: Region, player: Player, targetId: string) {
  const target = region.all.find(({ id }) => id === targetId)
  const blockers = await transferBlockers(region, player, target)
  if (!target || blockers.length > 0) throw blocked(blockers)
  const id = ulid()
  await region.database.transaction(async () => {
    const locked = await region.database.query(
      `update players set state = 'TRANSFERRING' where id = $1 and state = 'ACTIVE' returning 1`,
      [player.id],
    )
    if (locked.length === 0) throw blocked([{ code: 'TRANSFER_IN_PROGRESS' }])
    // A friend with an invitation would wait for nobody.
    await stopWaiting(region, roomsOf(region), player.id)
    await region.database.query('insert into transfers (id, player_id, target) values ($1, $2, $3)', [
      id,
      player.id,
      target.id,
    ])
  })
  logEvent(region, 'account moves', { player: player.id, target: target.id })
  move(region, id).catch((error: unknown) => logFault(`Giving up a move (${id})`, error))
  return acceptance(region, id)
}

const acceptance = (region: Region, id: string) => ({ transferId: id, statusToken: ticket(id, 'status', region) })

/** What `requestTransfer` answered a moment ago, while that move goes on or is done. */
export async function justAccepted(region: Region, playerId: string) {
  const [transfer] = await region.database.query<Transfer>(
    `select * from transfers where player_id = $1 and phase <> 'FAILED' and requested_at > now() - interval '10 minutes'
     order by requested_at desc limit 1`,
    [playerId],
  )
  return transfer && acceptance(region, transfer.id)
}

const blocked = (blockers: readonly object[]) =>
  new Refusal('REGION_TRANSFER_BLOCKED', 'This account cannot move right now', { httpStatus: 409, blockers })

/** Goes on with moves that a stopped server left unfinished. */
export async function resumeTransfers(region: Region): Promise<void> {
  const open = await region.database.query<Transfer>(`select * from transfers where phase in ('QUEUED', 'MOVING')`)
  for (const { id } of open) await move(region, id)
}

async function move(region: Region, id: string): Promise<void> {
  try {
    await region.database.query(`update transfers set phase = 'MOVING' where id = $1 and phase = 'QUEUED'`, [id])
    await region.database.transaction(() => copyAccount(region, id))
  } catch (error) {
    logFault(`Moving an account (${id})`, error)
    await region.database.query(
      `with failed as (
         update transfers set phase = 'FAILED', error_code = 'TARGET_UNAVAILABLE'
         where id = $1 and phase <> 'DONE' returning player_id -- The connection may break once all is done.
       ) update players set state = 'ACTIVE' from failed
       where players.id = failed.player_id and state = 'TRANSFERRING'`,
      [id],
    )
  }
}

/** One transaction over both regions: the account is in the one or in the other, never in both or in none. */
async function copyAccount(region: Region, id: string): Promise<void> {
  const { database, all } = region
  const [transfer] = await database.query<Transfer>(
    `select * from transfers where id = $1 and phase = 'MOVING' for update skip locked`,
    [id],
  )
  if (!transfer) return
  const { player_id: playerId, target: targetId } = transfer
  const target = all.find((region) => region.id === targetId)!
  const { schema } = target.database

  // Nobody may register the address here while it leaves.
  const { email } = await getPlayer(region, playerId)
  if (email) await database.hold(addressKey(email))
  await database.query(`delete from ${schema}.players where id = $1 and state in ('MOVED', 'VISITOR')`, [playerId])
  await copyBelongings(region, target, playerId)
  await database.query(`update ${schema}.players set state = 'ACTIVE', arrived_at = now() where id = $1`, [playerId])
  await database.query(
    `insert into ${schema}.arrivals (transfer_id, player_id, expires_at) values ($1, $2, now() + make_interval(hours => $3))`,
    [id, playerId, handoffHours],
  )

  await database.query(
    `update players set state = 'MOVED', closed_at = now(), email = null, invite_code = null where id = $1`,
    [playerId],
  )
  await database.query('delete from identities where player_id = $1', [playerId])
  // Both are looked up in all regions, and must not be found twice.
  await database.query('delete from invites where invitee_id = $1', [playerId])
  await database.query('delete from game_shares where player_id = $1', [playerId])
  await endSessions(region, playerId)
  await database.query(`update transfers set phase = 'DONE' where id = $1`, [id])
}

/** Writes all that moves with a player into another region. Part of the transaction that takes it away here. */
export async function copyBelongings({ database }: Region, target: Region, playerId: string): Promise<void> {
  const { schema } = target.database
  for (const [table, own] of Object.entries(moving)) {
    const columns = await database.query<{ name: string }>(
      `select quote_ident(column_name) as name from information_schema.columns
       where table_schema = $1 and table_name = $2 and is_generated = 'NEVER'`,
      [database.schema, table],
    )
    const names = columns.map(({ name }) => name).join(', ')
    await database.query(`insert into ${schema}.${table} (${names}) select ${names} from ${table} where ${own}`, [
      playerId,
    ])
  }
}

const phaseSeconds = { QUEUED: 5, MOVING: 3 } as const

/** Every region tells of every move: an app that was closed on the last step already asks the new one. */
export async function transferStatus(region: Region, statusToken: string) {
  const source = region.all.find((other) => readTicket(statusToken, 'status', other)) ?? region
  const id = readTicket(statusToken, 'status', source)
  const [transfer] = id ? await source.database.query<Transfer>('select * from transfers where id = $1', [id]) : []
  if (!transfer) throw new Refusal('TRANSFER_NOT_FOUND', 'There is no such move', { httpStatus: 404 })
  const { phase, error_code: errorCode } = transfer
  const target = region.all.find((other) => other.id === transfer.target)
  return {
    phase,
    errorCode,
    target,
    handoffCode: phase === 'DONE' && target ? ticket(transfer.id, 'handoff', target) : null,
    estimatedSecondsRemaining: phase === 'QUEUED' || phase === 'MOVING' ? phaseSeconds[phase] : null,
  }
}

/** Signs the player in where the account has arrived. The code is good on one device, which may have lost the answer. */
export async function completeTransfer(region: Region, client: Client, handoffCode: string) {
  const id = readTicket(handoffCode, 'handoff', region)
  const [arrival] = await region.database.query<{ player_id: string }>(
    `update arrivals set device_id = $2, expires_at = least(expires_at, now() + interval '10 minutes')
     where transfer_id = $1 and expires_at > now() and coalesce(device_id, $2) = $2 returning player_id`,
    [id ?? null, client.deviceId ?? ''],
  )
  if (!arrival) throw new Refusal('HANDOFF_INVALID', 'This move was already completed. Sign in.', { httpStatus: 403 })
  return { playerId: arrival.player_id, ...(await openSession(region, arrival.player_id, client, 'TRANSFER')) }
}
