import { type CodePurpose, makeCode } from '../accounts/mail-codes.ts'
import { localeOf } from '../languages.ts'
import { Refusal } from '../refusal.ts'
import type { Region } from '../region.ts'
import { alreadyRegistered, mailTexts } from './texts.ts'

/** Refuses for everybody alike when no mail can be sent. */
export function outboxOf({ outbox }: Region) {
  if (outbox) return outbox
  throw new Refusal('REGISTRATION_EMAIL_UNAVAILABLE', 'Mails cannot be sent right now', { httpStatus: 503 })
}

export const sentTooSoon = () =>
  new Refusal('REGISTRATION_CODE_RATE_LIMITED', 'Wait a minute before you ask for another code', { httpStatus: 429 })

/**
 * Mails a fresh code; false when the last one went out less than a minute ago. Who wants to register an address that has
 * an account gets a mail that says so instead, at the same pace: only the owner sees the difference.
 */
export async function mailCode(
  region: Region,
  purpose: CodePurpose,
  to: string,
  language: string,
  isRegistered = false,
): Promise<boolean> {
  const outbox = outboxOf(region)
  const code = await makeCode(region, purpose, to)
  const locale = localeOf(language)
  if (code) outbox.send({ to, ...(isRegistered ? alreadyRegistered[locale] : mailTexts[purpose][locale](code)) })
  return code !== undefined
}
