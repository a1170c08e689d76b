import { isEmailAddress } from '#core/account-fields.ts'
import { type Client, type Context, signedIn } from '../context.ts'
import { localeOf } from '../languages.ts'
import { logEvent } from '../log.ts'
import { mailTexts } from '../mail/texts.ts'
import { forgetGuesses } from '../players/limits.ts'
import { addressKey, confirmEmail, findPlayerByEmail, type Player, playerOf } from '../players/players.ts'
import { endSessions, renewTokens } from '../players/sessions.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { readNewPassword } from './fields.ts'
import { askerOf, type CodeUse, keepCode, spendCode, takeCode, tryCode } from './proof/mail-codes.ts'
import { demandProof } from './proof/proof.ts'
import { mailCode, sentTooSoon } from './proof/send-code.ts'

const mailLocale = ({ preferred_language: language }: Player, { languages }: Client) =>
  localeOf(language && language !== 'system' ? language.replace('_', '-') : languages)

const verifying = (player: Player): CodeUse => ({ purpose: 'VERIFY', email: player.email ?? '', asker: player.id })
const resetting = (email: string, client: Client): CodeUse => ({ purpose: 'RESET', email, asker: askerOf(client) })

export const mutations = {
  async requestEmailVerification(_: unknown, context: Context) {
    const { region, client } = context
    const player = await playerOf(context)
    const { email } = player
    if (!email) throw new Refusal('EMAIL_INVALID', 'This account has no email address')
    if (player.email_verified_at) return { ok: true }
    const isSent = await mailCode(region, client, verifying(player), player, (code) => ({
      to: email,
      ...mailTexts.VERIFY[mailLocale(player, client)](code),
    }))
    if (!isSent) throw sentTooSoon()
    return { ok: true }
  },

  async verifyEmail({ code }: { code: string }, context: Context) {
    const { region } = context
    const player = await playerOf(context)
    if (!player.email_verified_at && !(await spendCode(region, verifying(player), code))) {
      throw new Refusal('EMAIL_VERIFICATION_CODE_INVALID', 'That code is wrong or has expired')
    }
    await confirmEmail(region, player.id)
    return playerOf(context)
  },

  /** Answers the same whether or not the address has an account. */
  async requestPasswordReset({ input }: { input: { email: string; language?: string } }, context: Context) {
    const { region, client } = context
    if (!isEmailAddress(input.email.trim())) return { ok: true }
    const player = await findPlayerByEmail(region, input.email)
    await mailCode(region, client, resetting(input.email, client), player, (code) => {
      if (!player?.email) return undefined
      const locale = input.language ? localeOf(input.language) : mailLocale(player, client)
      // To the address that is kept, however this one is spelt.
      return { to: player.email, ...mailTexts.RESET[locale](code) }
    })
    return { ok: true }
  },

  /** Sets a new password with a mailed code. Whoever was signed in has to sign in again. */
  async resetPassword({ input }: { input: { email: string; code: string; newPassword: string } }, context: Context) {
    const { region, client } = context
    const { email, code } = input
    const password = readNewPassword(input.newPassword, email)
    const use = resetting(email, client)
    const isRight = await tryCode(region, use, code)
    const player = await findPlayerByEmail(region, email)
    const isSet = isRight && player && (await setPassword(region, player.id, password, use, code))
    if (isSet) {
      await forgetGuesses(region, addressKey(email), client)
      logEvent(region, 'password reset', { player: player.id, network: client.address })
    } else if (!(await justReset(region, password, use, code))) {
      throw new Refusal('RESET_CODE_INVALID', 'That code is wrong or has expired')
    }
    return { ok: true }
  },

  async changePassword({ oldPassword, newPassword }: { oldPassword: string; newPassword: string }, context: Context) {
    const { region, client } = context
    const { id, sessionId } = signedIn(context)
    const player = await playerOf(context)
    const password = readNewPassword(newPassword, player.email)
    // Whoever lost the answer asks again, when the new password is already the player's. Guesses at it count as well.
    const isSet = await region.passwords.isRight(password, player.password_hash, true)
    await demandProof(region, player, { password: isSet ? password : oldPassword })
    const passwordHash = await region.passwords.hash(password, true)
    const tokens = await region.database.transaction(async () => {
      await region.database.query('update players set password_hash = $2 where id = $1', [id, passwordHash])
      await endSessions(region, id, sessionId)
      return renewTokens(region, sessionId)
    })
    logEvent(region, 'password changed', { player: id, network: client.address })
    return tokens
  },
}

/** For a code that has just set a password: the same device may send the same again. */
const again = (use: CodeUse): CodeUse => ({ ...use, purpose: 'RESET_AGAIN' })

/** False when the code was taken meanwhile. */
async function setPassword(region: Region, playerId: string, password: string, use: CodeUse, code: string) {
  const passwordHash = await region.passwords.hash(password)
  return region.database.transaction(async () => {
    if (!(await takeCode(region, use, code))) return false
    await keepCode(region, again(use), code)
    await region.database.query('update players set password_hash = $2 where id = $1', [playerId, passwordHash])
    await confirmEmail(region, playerId)
    await endSessions(region, playerId)
    return true
  })
}

/** Whether this device set this password with this code a moment ago: its answer was lost, and it asks again. */
async function justReset(region: Region, password: string, use: CodeUse, code: string): Promise<boolean> {
  if (!(await tryCode(region, again(use), code))) return false
  const player = await findPlayerByEmail(region, use.email)
  return region.passwords.isRight(password, player?.password_hash, true)
}
