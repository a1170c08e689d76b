import { createTransport } from 'nodemailer'
import { logFault } from '../log.ts'
import type { Mail } from './outbox.ts'

/** Hands mails to the server at the address, which names the sender as `from`. */
export function smtpSender(address: string): (mail: Mail) => Promise<void> {
  const server = new URL(address)
  const from = server.searchParams.get('from') ?? undefined
  server.searchParams.delete('from')
  const transport = createTransport(server.href, { from })
  return async ({ to, subject, text }) => {
    await transport.sendMail({ to, subject, text }).catch(({ code, responseCode = '' }) => {
      // The error's own text names the address.
      logFault('Sending a mail', `${code} ${responseCode}`)
    })
  }
}
