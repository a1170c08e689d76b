import { pause } from '#core/alarm.ts'

export interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

export interface MailServer {
  /** Tries again for some minutes where that may help. */
  deliver(mail: Mail): Promise<void>
  /** Whether it takes mails from us at all. */
  isThere(): Promise<boolean>
}

const mostKept = 100
const longestFarewellMs = 5000

/** Where mails end up: with a mail server, or without one in the log and on a page of a development server. */
export class Outbox {
  readonly mails: (Mail & { readonly sentAt: Date })[] = []

  private readonly onTheirWay = new Set<Promise<void>>()

  constructor(private readonly server?: MailServer) {}

  /** Whether mails go out. To be asked alike for who has an account and who has none. */
  canSend(): Promise<boolean> {
    return this.server?.isThere() ?? Promise.resolve(true)
  }

  /** Nobody waits for it: the time it takes would tell whether an address has an account. */
  send(mail: Mail): void {
    if (this.server) {
      const delivery = this.server.deliver(mail).finally(() => this.onTheirWay.delete(delivery))
      this.onTheirWay.add(delivery)
      return
    }
    console.log(`Mail to ${mail.to}: ${mail.subject}\n${mail.text}\n`)
    this.mails.unshift({ ...mail, sentAt: new Date() })
    this.mails.length = Math.min(this.mails.length, mostKept)
  }

  /** Lets what is on its way arrive, unless the mail server takes too long. */
  async close(): Promise<void> {
    if (this.onTheirWay.size > 0) await Promise.race([Promise.all(this.onTheirWay), pause(longestFarewellMs)])
  }
}
