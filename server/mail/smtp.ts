import { createTransport } from 'nodemailer'
import { inTime, pause } from '#core/alarm.ts'
import { logFault } from '../log.ts'
import { Scarce } from '../turns.ts'
import type { Mail, MailServer } from './outbox.ts'

/** Many take no more than ten connections at a time, from all our processes together. */
const mostConnections = 4
/** How long a mail waits before each further try. A code in it is good for ten minutes. */
const waitsMs = [2000, 10_000, 30_000, 120_000, 300_000]
const patienceMs = 10_000
/** So long it is taken to be as it was last seen. */
const seenForMs = 10_000

/** The mail server at the address, which names the sender as `from`. */
export function smtpServer(address: string): MailServer {
  const server = new URL(address)
  const from = server.searchParams.get('from') ?? undefined
  server.searchParams.delete('from')
  const transport = createTransport(
    { url: server.href, connectionTimeout: patienceMs, socketTimeout: 60_000 },
    { from },
  )
  const connections = new Scarce(mostConnections)

  /** Answers whether no further try is needed, or none would help. */
  const isSettled = ({ to, subject, text }: Mail): Promise<boolean> =>
    connections
      .lend(() => transport.sendMail({ to, subject, text }))
      .then(
        () => true,
        (error: SmtpError) => {
          // The error's own text names the address.
          logFault('Sending a mail', nameOf(error))
          return isFinal(error)
        },
      )

  let lookedAt = Number.NEGATIVE_INFINITY
  let seen = Promise.resolve(true)
  return {
    async deliver(mail) {
      for (const waitMs of [0, ...waitsMs]) {
        if (waitMs) await pause(waitMs)
        if (await isSettled(mail)) return
      }
    },
    isThere() {
      if (performance.now() - lookedAt < seenForMs) return seen
      lookedAt = performance.now()
      const look = transport.verify().then(
        () => true,
        (error: SmtpError) => {
          logFault('Looking for the mail server', nameOf(error))
          return isBusy(error)
        },
      )
      // One that is merely slow gets its mails later.
      seen = inTime(patienceMs + 1000, look).then((isThere) => isThere !== false)
      return seen
    },
  }
}

interface SmtpError {
  readonly code?: string
  readonly responseCode?: number
}

const nameOf = ({ code, responseCode }: SmtpError) => `${code} ${responseCode ?? ''}`
/** It has no time just now: there are too many connections, or it wants to see whether we come again. */
const isBusy = ({ responseCode = 0 }: SmtpError) => responseCode >= 400 && responseCode < 500
const isFinal = ({ responseCode = 0 }: SmtpError) => responseCode >= 500
