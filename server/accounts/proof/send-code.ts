import type { Client } from '../../context.ts'
import type { Mail } from '../../mail/outbox.ts'
import { countTry, triesAt } from '../../players/limits.ts'
import type { Player } from '../../players/players.ts'
import { Refusal } from '../../refusal.ts'
import type { Region } from '../../region.ts'
import { type CodeUse, makeCode } from './mail-codes.ts'

/**
 * Makes a code and sends the mail that is written with it, if any; false when the last one was sent less than a minute ago.
 * Everybody waits and is refused alike, whether or not the address has an account.
 */
export async function mailCode(
  region: Region,
  client: Client,
  use: CodeUse,
  owner: Player | undefined,
  write: (code: string) => Mail | undefined,
): Promise<boolean> {
  const { outbox } = region
  if (!outbox || !(await outbox.canSend())) {
    throw new Refusal('REGISTRATION_EMAIL_UNAVAILABLE', 'Mails cannot be sent right now', { httpStatus: 503 })
  }
  const door = use.purpose === 'REGISTER' ? 'newAccountMail' : 'mail'
  const { counts } = await triesAt(region, door, use.email, client, owner)
  return countTry(region, counts, async () => {
    const code = await makeCode(region, use)
    const mail = code && write(code)
    if (mail) outbox.send(mail)
    return code !== undefined
  })
}

export const sentTooSoon = () =>
  new Refusal('REGISTRATION_CODE_RATE_LIMITED', 'Wait a minute before you ask for another code', { httpStatus: 429 })
