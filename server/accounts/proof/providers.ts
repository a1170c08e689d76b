import { randomBytes } from 'node:crypto'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import { type Provider, type ProviderIdentity, readIdentityToken } from './identity-tokens.ts'

const nonceMinutes = 10

function settingOf(region: Region, provider: Provider) {
  const setting = region.settings.providers[provider]
  if (!setting) throw new Refusal('PROVIDER_UNAVAILABLE', 'This way to sign in is not offered')
  return setting
}

/** A nonce for the provider to sign. One for a proof of identity belongs to the player who asked for it. */
export async function beginProviderAuth(region: Region, provider: Provider, playerId?: string): Promise<string> {
  settingOf(region, provider)
  const nonce = randomBytes(24).toString('base64url')
  await region.database.query(
    `insert into provider_nonces (nonce, provider, player_id, expires_at)
     values ($1, $2, $3, now() + make_interval(mins => $4))`,
    [nonce, provider, playerId ?? null, nonceMinutes],
  )
  return nonce
}

/** Who a provider says it is. The nonce is spent, whatever comes of it. */
export async function identify(
  region: Region,
  { provider, proof, nonce }: { provider: Provider; proof: string; nonce: string },
  playerId?: string,
): Promise<ProviderIdentity> {
  const setting = settingOf(region, provider)
  const spent = await region.database.query(
    `delete from provider_nonces
     where nonce = $1 and provider = $2 and player_id is not distinct from $3 and expires_at > now() returning 1`,
    [nonce, provider, playerId ?? null],
  )
  if (spent.length === 0) throw new Refusal('PROVIDER_NONCE_INVALID', 'The sign-in took too long. Try again.')
  return readIdentityToken(provider, setting, proof, nonce)
}
