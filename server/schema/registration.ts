import { readEmail } from '../accounts/credentials.ts'
import type { Provider } from '../accounts/identity-tokens.ts'
import { passDoor } from '../accounts/limits.ts'
import { findOtherRegion, findPlayerByEmail } from '../accounts/players.ts'
import { beginProviderAuth } from '../accounts/providers.ts'
import { loginWithProvider, type ProviderLogin, type Registration, register } from '../accounts/registration.ts'
import { type Context, signedIn } from '../context.ts'
import { mailCode } from '../mail/send-code.ts'
import { sentTooSoon } from './credentials.ts'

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
    await passDoor(region, 'mailFromAddress', client.address)
    await passDoor(region, 'mail', email)
    const isRegistered = Boolean((await findPlayerByEmail(region, email)) ?? (await findOtherRegion(region, email)))
    if (!(await mailCode(region, 'REGISTER', email, input.language ?? client.languages, isRegistered))) {
      throw sentTooSoon()
    }
    return { ok: true }
  },

  register: ({ input }: { input: Registration }, { region, client }: Context) => register(region, client, input),

  async beginProviderAuth(
    { provider, purpose }: { provider: Provider; purpose: 'LOGIN' | 'REAUTH' },
    context: Context,
  ) {
    await passDoor(context.region, 'provider', context.client.address)
    const playerId = purpose === 'REAUTH' ? signedIn(context).id : undefined
    return { nonce: await beginProviderAuth(context.region, provider, playerId) }
  },

  loginWithProvider: ({ input }: { input: ProviderLogin }, { region, client }: Context) =>
    loginWithProvider(region, client, input),
}
