import { createHash } from 'node:crypto'
import { type Client, networksAround } from '../context.ts'
import { logEvent } from '../log.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import type { Player } from './players.ts'
import { isKnownDevice } from './sessions.ts'

/**
 * How often each door may be tried, and after how many minutes the count begins again. A school or a mobile network has
 * thousands behind one address: what counts for a whole network leaves them room.
 */
const doors = {
  login: { times: 10, minutes: 15 },
  loginFromNetwork: { times: 300, minutes: 15 },
  loginFromAnywhere: { times: 200, minutes: 15 },
  mail: { times: 5, minutes: 60 },
  mailFromNetwork: { times: 300, minutes: 60 },
  mailFromAnywhere: { times: 20, minutes: 60 },
  /** Codes for new accounts: the app says that it goes on tomorrow. */
  newAccountMail: { times: 20, minutes: 24 * 60 },
  newAccountMailFromNetwork: { times: 300, minutes: 60 },
  newAccountMailFromAnywhere: { times: 100, minutes: 24 * 60 },
  proof: { times: 10, minutes: 15 },
  register: { times: 300, minutes: 60 },
  code: { times: 300, minutes: 60 },
  lookup: { times: 1000, minutes: 60 },
  guest: { times: 1000, minutes: 60 },
  provider: { times: 300, minutes: 60 },
  invite: { times: 20, minutes: 60 },
  report: { times: 200, minutes: 60 },
  record: { times: 60, minutes: 60 },
  share: { times: 300, minutes: 60 },
  /** A whole hall opens the game that stands on its screen, and a mobile network has many such halls. */
  sharedGame: { times: 5000, minutes: 60 },
  portrait: { times: 30, minutes: 60 },
  group: { times: 10, minutes: 60 },
  post: { times: 60, minutes: 60 },
  /** Games, and series of problems: what is begun and left stays for weeks. */
  begin: { times: 300, minutes: 60 },
} as const

export type Door = keyof typeof doors

/** One count that a try goes to. */
interface Count {
  readonly door: Door
  readonly who: string
  readonly times?: number
}

/** Kept as a digest: people mistype addresses, and nobody should find those here. */
function keyOf({ door, who }: Count): string {
  return createHash('sha256').update(`${door}:${who.trim().toLowerCase()}`).digest('base64url')
}

/** Where a player calls from, to be kept with what there is little of: see `Turns`. */
export const networkDigests = (client: Client): string =>
  networksAround(client.address)
    .map((network) => createHash('sha256').update(network).digest('base64url').slice(0, 12))
    .join(' ')

/** Counts one more try and refuses when there were too many. Not for use in a transaction: a refusal would undo the count. */
export const passDoor = (region: Region, door: Door, who: string): Promise<void> => count(region, { door, who })

/** A /56 may do so many times what a /64 may, and a /48 as many more. */
const shareOfWider = 2

/** How often something may be done from a network that may do it so many times, and from those around it. */
export const timesAround = (address: string, times: number) =>
  networksAround(address).map((network, index, { length }) => ({
    network,
    times: times * shareOfWider ** (length - 1 - index),
  }))

/** The same count for a network and for those around it. */
const inNetworks = (door: Door, client: Client, who = '', most: number = doors[door].times): readonly Count[] =>
  timesAround(client.address, most).map(({ network, times }) => ({ door, who: `${who}${network}`, times }))

/** Counts one more try of whoever calls from this network. */
export async function passDoorFrom(region: Region, door: Door, client: Client): Promise<void> {
  for (const one of inNetworks(door, client)) await count(region, one)
}

async function count(region: Region, one: Count): Promise<void> {
  const { times, minutes } = doors[one.door]
  const [row] = await region.database.query<{ used: number; seconds: number }>(
    `insert into limits (who, used, resets_at) values ($1, 1, now() + make_interval(mins => $2))
     on conflict (who) do update set
       used = case when limits.resets_at < now() then 1 else limits.used + 1 end,
       resets_at = case when limits.resets_at < now() then excluded.resets_at else limits.resets_at end
     returning used, extract(epoch from resets_at - now())::integer as seconds`,
    [keyOf(one), minutes],
  )
  const { used, seconds } = row!
  const most = one.times ?? times
  if (used <= most) return
  if (used === most + 1) logEvent(region, 'door closed', { door: one.door, seconds })
  throw new Refusal('RATE_LIMITED', 'Too many attempts', {
    httpStatus: 429,
    requiresCaptcha: true,
    retryAfterSeconds: Math.max(seconds, 1),
  })
}

/**
 * Does what may be done a few times only. The try is counted before, so that none of many at once is missed, and taken
 * back unless the work answers that it counts: a right password, a refusal or a fault uses up nothing.
 */
export async function countTry(
  region: Region,
  counts: readonly Count[],
  work: () => Promise<boolean>,
): Promise<boolean> {
  const counted: Count[] = []
  let isCounting = false
  try {
    for (const one of counts) {
      await count(region, one)
      counted.push(one)
    }
    isCounting = await work()
    return isCounting
  } finally {
    if (!isCounting) {
      await region.database.query('update limits set used = used - 1 where who = any($1) and used > 0', [
        counted.map(keyOf),
      ])
    }
  }
}

/** So many tries at one account within the door's minutes are no longer a person who forgot something. */
const crowd = { login: 60, mail: 10, newAccountMail: 50 }
const timesInCrowd = { login: 2, mail: 1, newAccountMail: 3 }

const onDevice = (door: Door, account: string, { deviceId }: Client): Count => ({
  door,
  who: `${account} on ${deviceId}`,
})
const fromNetworks = (door: Door, account: string, client: Client, times?: number) =>
  inNetworks(door, client, `${account} from `, times)

export interface Tries {
  readonly counts: readonly Count[]
  /** The player has signed in on this device before. */
  readonly isKnown: boolean
}

/**
 * The counts for a try at somebody's account or address. A device that the player has signed in on counts for itself,
 * so that no stranger can lock them out. Others count by network, and all of them together: however many networks
 * somebody owns, a code or a password is not guessed there.
 */
export async function triesAt(
  region: Region,
  door: keyof typeof crowd,
  account: string,
  client: Client,
  player: Player | undefined,
): Promise<Tries> {
  if (player && (await isKnownDevice(region, player.id, client.deviceId))) {
    return { counts: [onDevice(door, account, client)], isKnown: true }
  }
  const anywhere: Count = { door: `${door}FromAnywhere`, who: account }
  const [row] = await region.database.query<{ used: number }>(
    'select used from limits where who = $1 and resets_at > now()',
    [keyOf(anywhere)],
  )
  const times = (row?.used ?? 0) >= crowd[door] ? timesInCrowd[door] : undefined
  return {
    counts: [...inNetworks(`${door}FromNetwork`, client), ...fromNetworks(door, account, client, times), anywhere],
    isKnown: false,
  }
}

/**
 * Whoever has just proved that the account is theirs is not kept out for what they guessed at its password before, on
 * this device or on another one beside it.
 */
export async function forgetGuesses(region: Region, account: string, client: Client): Promise<void> {
  const guesses = [onDevice('login', account, client), ...fromNetworks('login', account, client)]
  await region.database.query('delete from limits where who = any($1)', [guesses.map(keyOf)])
}
