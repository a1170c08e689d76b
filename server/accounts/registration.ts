import { isDisplayName, longestDisplayName } from '#core/account-fields.ts'
import { type Client, type Context, signedIn } from '../context.ts'
import { localeOf } from '../languages.ts'
import { logEvent } from '../log.ts'
import { alreadyRegistered, mailTexts } from '../mail/texts.ts'
import { passDoorFrom } from '../players/limits.ts'
import {
  addressKey,
  createAccount,
  emailKey,
  emailTaken,
  findOtherRegion,
  findPlayerByEmail,
  type Player,
} from '../players/players.ts'
import { openSession } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { readDisplayName, readEmail, readNewPassword } from './fields.ts'
import { bindInvite } from './invites.ts'
import type { Provider, ProviderIdentity } from './proof/identity-tokens.ts'
import { askerOf, type CodeUse, spendCode } from './proof/mail-codes.ts'
import { beginProviderAuth, identify } from './proof/providers.ts'
import { mailCode, sentTooSoon } from './proof/send-code.ts'

export interface Registration {
  readonly email: string
  readonly password: string
  readonly displayName?: string | null
  readonly verificationCode?: string | null
  readonly inviteCode?: string | null
}

const registering = (email: string, client: Client): CodeUse => ({
  purpose: 'REGISTER',
  email,
  asker: askerOf(client),
})

export const queries = {
  registrationConfig: (_: unknown, { region }: Context) => ({
    emailVerification: region.settings.emailCodeFirst ? 'UPFRONT' : 'DEFERRED',
  }),
  authMethods: (_: unknown, { region }: Context) =>
    Object.keys(region.settings.providers).map((provider) => ({ provider, enabled: true })),
}

export const mutations = {
  /** Answers the same whether or not the address has an account; its owner finds out from the mail. */
  async requestRegistrationCode({ input }: { input: { email: string; language?: string } }, context: Context) {
    const { region, client } = context
    const email = readEmail(input.email)
    const owner = await findPlayerByEmail(region, email)
    const isRegistered = Boolean(owner ?? (await findOtherRegion(region, email)))
    const locale = localeOf(input.language ?? client.languages)
    const isSent = await mailCode(region, client, registering(email, client), owner, (code) => ({
      to: email,
      ...(isRegistered ? alreadyRegistered[locale] : mailTexts.REGISTER[locale](code)),
    }))
    if (!isSent) throw sentTooSoon()
    return { ok: true }
  },

  register: ({ input }: { input: Registration }, context: Context) => register(context, input),

  async beginProviderAuth(
    { provider, purpose }: { provider: Provider; purpose: 'LOGIN' | 'REAUTH' },
    context: Context,
  ) {
    await passDoorFrom(context.region, 'provider', context.client)
    const playerId = purpose === 'REAUTH' ? signedIn(context).id : undefined
    return { nonce: await beginProviderAuth(context.region, provider, playerId) }
  },

  loginWithProvider: ({ input }: { input: ProviderLogin }, context: Context) => loginWithProvider(context, input),
}

/** Who is a guest shows it by their pass: a device's id alone is no secret. */
const guestIn = ({ caller }: Context) => (caller?.kind === 'guest' ? caller.id : undefined)

export async function register(context: Context, input: Registration) {
  const { region, client } = context
  await passDoorFrom(region, 'register', client)
  const email = readEmail(input.email)
  const password = readNewPassword(input.password, email)
  const displayName = readDisplayName(input.displayName)
  if (input.displayName != null && !displayName) {
    throw new Refusal('DISPLAY_NAME_INVALID', 'Display name must contain 1 to 24 visible characters')
  }

  const again = await justRegistered(region, client, email, password)
  if (again) return { playerId: again.id, ...(await openSession(region, again.id, client, 'PASSWORD')) }

  // With a code only the owner of an address learns whether it has an account.
  const emailVerified = region.settings.emailCodeFirst
  if (emailVerified && !(await spendCode(region, registering(email, client), input.verificationCode ?? ''))) {
    throw new Refusal('REGISTRATION_CODE_INVALID', 'The code is wrong or has expired')
  }
  if (await findPlayerByEmail(region, email)) throw emailTaken()

  const passwordHash = await region.passwords.hash(password)
  const { id } = await createAccount(region, { email, emailVerified, passwordHash, displayName }, guestIn(context))
  logEvent(region, 'registered', { player: id, network: client.address })
  const inviteRejected = input.inviteCode ? await bindInvite(region, id, input.inviteCode) : undefined
  return { playerId: id, inviteRejected, ...(await openSession(region, id, client, 'PASSWORD')) }
}

/** The account that this device made a moment ago: its answer was lost, and it asks again for the same. */
async function justRegistered(region: Region, client: Client, email: string, password: string) {
  const [player] = await region.database.query<Player>(
    `select players.* from players join sessions on player_id = players.id
     where ${emailKey} = $1 and sessions.device_id = $2 and players.created_at > now() - interval '10 minutes'`,
    [addressKey(email), client.deviceId ?? null],
  )
  if (!player) return undefined
  return (await region.passwords.isRight(password, player.password_hash, true)) ? player : undefined
}

export interface ProviderLogin {
  readonly provider: Provider
  readonly proof: string
  readonly nonce: string
  readonly displayName?: string | null
  readonly inviteCode?: string | null
}

/** Signs in with Google or Apple. Who comes for the first time gets an account. */
export async function loginWithProvider(context: Context, input: ProviderLogin) {
  const { region, client } = context
  await passDoorFrom(region, 'provider', client)
  const identity = await identify(region, input)
  const { playerId, isNew } = await region.database.transaction(() => accountOf(context, identity, input))
  logEvent(region, isNew ? 'registered' : 'signed in', { player: playerId, network: client.address })
  const inviteRejected = isNew && input.inviteCode ? await bindInvite(region, playerId, input.inviteCode) : undefined
  return { playerId, inviteRejected, ...(await openSession(region, playerId, client, input.provider)) }
}

async function accountOf(
  context: Context,
  { provider, subject, email }: ProviderIdentity,
  { displayName }: ProviderLogin,
): Promise<{ playerId: string; isNew: boolean }> {
  const { region } = context
  const { database } = region
  // Two sign-ins at the same moment must not make two accounts, in whichever regions they arrive.
  await database.hold(`${provider}:${subject}`)
  const [bound] = await database.query<{ player_id: string }>(
    'select player_id from identities where provider = $1 and subject = $2',
    [provider, subject],
  )
  if (bound) return { playerId: bound.player_id, isNew: false }

  await refuseKnownElsewhere(region, provider, subject)
  if (email && (await findPlayerByEmail(region, email))) {
    throw new Refusal('PROVIDER_EMAIL_IN_USE', 'This email already has an account', { httpStatus: 409 })
  }
  const account = { email, emailVerified: email !== undefined, displayName: firstName(displayName) }
  const { id } = await createAccount(region, account, guestIn(context))
  await database.query('insert into identities (provider, subject, player_id, email) values ($1, $2, $3, $4)', [
    provider,
    subject,
    id,
    email ?? null,
  ])
  return { playerId: id, isNew: true }
}

/** A provider's name may be longer than ours, or none that we take; the player can change it in the next step. */
function firstName(text: string | null | undefined): string | undefined {
  const name = [...(text?.trim() ?? '')].slice(0, longestDisplayName).join('')
  return isDisplayName(name) ? readDisplayName(name) : undefined
}

async function refuseKnownElsewhere(region: Region, provider: Provider, subject: string): Promise<void> {
  for (const other of region.all) {
    if (other === region) continue
    const found = await region.database.query(
      `select 1 from ${other.database.schema}.identities where provider = $1 and subject = $2`,
      [provider, subject],
    )
    if (found.length > 0) {
      throw new Refusal('ACCOUNT_EXISTS_IN_ANOTHER_REGION', 'This sign-in has an account in another region', {
        httpStatus: 409,
      })
    }
  }
}
