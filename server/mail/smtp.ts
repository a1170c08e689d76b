import { createTransport } from 'nodemailer'
import { logFault } from '../log.ts'
import type { Mail } from './outbox.ts'

/** Hands mails to the server at the address, which names the sender as `from`. */
export function smtpSender(address: string): (mail: Mail) => void {
  const server = new URL(address)
  const from = server.searchParams.get('from') ?? undefined
  server.searchParams.delete('from')
  const transport = createTransport(server.href, { from })
  // Nobody waits for it: the time it takes would tell whether an address has an account.
  return ({ to, subject, text }) => {
    transport.sendMail({ to, subject, text }).catch(({ code, responseCode = '' }) => {
      // The error's own text names the address.
      logFault('Sending a mail', `${code} ${responseCode}`)
    })
  }
}
