import { pause } from '#core/alarm.ts'

export interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

const mostKept = 100
const longestFarewellMs = 5000

/** Where mails end up: with a mail server, or without one in the log and on a page of a development server. */
export class Outbox {
  readonly mails: (Mail & { readonly sentAt: Date })[] = []

  private readonly onTheirWay = new Set<Promise<void>>()

  constructor(private readonly deliver?: (mail: Mail) => Promise<void>) {}

  /** Nobody waits for it: the time it takes would tell whether an address has an account. */
  send(mail: Mail): void {
    if (this.deliver) {
      const delivery = this.deliver(mail).finally(() => this.onTheirWay.delete(delivery))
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
