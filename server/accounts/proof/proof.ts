/*
 * Confirms that a signed-in player is who they say, by password or by a provider, and lists the
 * ways they have. `faultIn` does the checking and answers with a code instead of throwing;
 * `demandProof` runs it inside `countTry` and turns the code into a refusal.
 */
import { countTry } from '../../players/limits.ts'
import type { Player } from '../../players/players.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import type { Provider } from './identity-tokens.ts'
import { identify } from './providers.ts'

/** What a player shows to confirm that it is really them: the password, or a fresh sign-in with a provider. */
export interface Proof {
  readonly password?: string | null
  readonly provider?: Provider | null
  readonly proof?: string | null
  readonly nonce?: string | null
}

export async function demandProof(region: Region, player: Player, given: Proof): Promise<void> {
  // Set within the callback and read after `countTry` is done, so the callback itself only reports
  // whether the try failed.
  let fault: string | undefined
  await countTry(region, [{ door: 'proof', who: player.id }], async () => {
    fault = await faultIn(region, player, given)
    return fault !== undefined
  })
  if (fault) throw new Refusal(fault, "We couldn't confirm that it's you", { httpStatus: 403 })
}

async function faultIn(region: Region, player: Player, given: Proof): Promise<string | undefined> {
  const { password, provider, proof, nonce } = given
  if (password != null) {
    // `true` puts the check in the queue that goes first. A player without a password gets false
    // here, after the same work.
    const isRight = await region.passwords.isRight(password, player.password_hash, true)
    return isRight ? undefined : 'CURRENT_PASSWORD_INVALID'
  }
  if (!provider || !proof || !nonce) return 'REAUTH_FAILED'
  // A refusal is swallowed and leaves `identity` undefined, which the next check answers; anything
  // else is no fault of the player and goes on up.
  const identity = await identify(region, { provider, proof, nonce }, player.id).catch((error: unknown) => {
    if (!(error instanceof Refusal)) throw error
  })
  if (!identity) return 'REAUTH_FAILED'
  const bound = await region.database.query(
    'select 1 from identities where provider = $1 and subject = $2 and player_id = $3',
    [identity.provider, identity.subject, player.id],
  )
  return bound.length > 0 ? undefined : 'REAUTH_FAILED'
}

/** The ways this player can confirm who they are. */
export async function proofsOf(region: Region, player: Player): Promise<string[]> {
  const bound = await region.database.query<{ provider: Provider }>(
    'select distinct provider from identities where player_id = $1',
    [player.id],
  )
  // A provider that is bound but has no setting in this region is not offered.
  const providers = bound.map(({ provider }) => provider).filter((name) => region.settings.providers[name])
  return player.password_hash ? ['PASSWORD', ...providers] : providers
}
