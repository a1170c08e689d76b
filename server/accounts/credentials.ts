import { type Context, signedIn } from '../context.ts'
import { mailCode, outboxOf, sentTooSoon } from '../mail/send-code.ts'
import { Refusal } from '../refusal.ts'
import { readNewPassword } from './fields.ts'
import { passDoor } from './limits.ts'
import { spendCode } from './mail-codes.ts'
import { confirmEmail, findPlayerByEmail, type Player, playerOf } from './players.ts'
import { demandProof } from './proof.ts'
import { resetPassword } from './registration.ts'
import { endSessions, renewAccess } from './sessions.ts'

function mailLanguage({ preferred_language: language }: Player, { client }: Context): string {
  return language && language !== 'system' ? language.replace('_', '-') : client.languages
}

export const mutations = {
  async requestEmailVerification(_: unknown, context: Context) {
    const { region, client } = context
    const player = await playerOf(context)
    if (!player.email) throw new Refusal('EMAIL_INVALID', 'This account has no email address')
    if (player.email_verified_at) return { ok: true }
    await passDoor(region, 'mailFromAddress', client.address)
    await passDoor(region, 'mail', player.email)
    if (!(await mailCode(region, 'VERIFY', player.email, mailLanguage(player, context)))) throw sentTooSoon()
    return { ok: true }
  },

  async verifyEmail({ code }: { code: string }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    await passDoor(region, 'code', player.id)
    if (!player.email_verified_at && !(await spendCode(region, 'VERIFY', player.email ?? '', code))) {
      throw new Refusal('EMAIL_VERIFICATION_CODE_INVALID', 'That code is wrong or has expired')
    }
    await confirmEmail(region, player.id)
    return playerOf(context)
  },

  /** Answers the same whether or not the address has an account. */
  async requestPasswordReset({ input }: { input: { email: string; language?: string } }, context: Context) {
    const { region, client } = context
    await passDoor(region, 'mailFromAddress', client.address)
    await passDoor(region, 'mail', input.email)
    outboxOf(region)
    const player = await findPlayerByEmail(region, input.email)
    // To the address that is kept, however this one is spelt.
    if (player?.email) await mailCode(region, 'RESET', player.email, input.language ?? mailLanguage(player, context))
    return { ok: true }
  },

  async resetPassword({ input }: { input: { email: string; code: string; newPassword: string } }, context: Context) {
    const { region, client } = context
    await passDoor(region, 'code', client.address)
    await resetPassword(region, input.email, input.code, input.newPassword)
    return { ok: true }
  },

  async changePassword({ oldPassword, newPassword }: { oldPassword: string; newPassword: string }, context: Context) {
    const { region } = context
    const { id, sessionId } = signedIn(context)
    const password = readNewPassword(newPassword)
    await demandProof(region, await playerOf(context), { password: oldPassword })
    const passwordHash = await region.passwords.hash(password)
    return region.database.transaction(async () => {
      await region.database.query('update players set password_hash = $2 where id = $1', [id, passwordHash])
      await endSessions(region, id, sessionId)
      return { accessToken: await renewAccess(region, sessionId) }
    })
  },
}
