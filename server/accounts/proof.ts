/*
 * Lets a player confirm who they are, and lists the ways open to them. A try passes the door
 * before anything is checked, and tries are forgiven only at the very end, since every failure
 * throws before that line.
 */
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import type { Provider } from './identity-tokens.ts'
import { forgiveTries, passDoor } from './limits.ts'
import type { Player } from './players.ts'
import { identify } from './providers.ts'

/** What a player shows to confirm that it is really them: the password, or a fresh sign-in with a provider. */
export interface Proof {
  readonly password?: string | null
  readonly provider?: Provider | null
  readonly proof?: string | null
  readonly nonce?: string | null
}

const failed = (code = 'REAUTH_FAILED') => new Refusal(code, "We couldn't confirm that it's you", { httpStatus: 403 })

export async function demandProof(region: Region, player: Player, given: Proof): Promise<void> {
  await passDoor(region, 'proof', player.id)
  const { password, provider, proof, nonce } = given
  // A password decides alone, even an empty one: provider fields sent beside it are not looked at.
  if (password != null) {
    if (!(await region.passwords.isRight(password, player.password_hash))) throw failed('CURRENT_PASSWORD_INVALID')
  } else if (provider && proof && nonce) {
    // A refusal by the provider's check becomes the general one, while other errors, such as a
    // lost connection, pass unchanged.
    const identity = await identify(region, { provider, proof, nonce }, player.id).catch((error: unknown) => {
      throw error instanceof Refusal ? failed() : error
    })
    // A genuine sign-in is not enough: without this, anybody's own account with the provider would
    // confirm this player.
    const bound = await region.database.query(
      'select 1 from identities where provider = $1 and subject = $2 and player_id = $3',
      [identity.provider, identity.subject, player.id],
    )
    if (bound.length === 0) throw failed()
  } else throw failed()
  await forgiveTries(region, 'proof', player.id)
}

/** The ways this player can confirm who they are. */
export async function proofsOf(region: Region, player: Player): Promise<string[]> {
  const bound = await region.database.query<{ provider: Provider }>(
    'select distinct provider from identities where player_id = $1',
    [player.id],
  )
  const providers = bound.map(({ provider }) => provider).filter((name) => region.settings.providers[name])
  return player.password_hash ? ['PASSWORD', ...providers] : providers
}
