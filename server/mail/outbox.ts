export interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

const mostKept = 100

/** Where mails end up: with a mail server, or without one in the log and on a page of a development server. */
export class Outbox {
  readonly mails: (Mail & { readonly sentAt: Date })[] = []

  constructor(private readonly deliver?: (mail: Mail) => void) {}

  send(mail: Mail): void {
    if (this.deliver) {
      this.deliver(mail)
      return
    }
    console.log(`Mail to ${mail.to}: ${mail.subject}\n${mail.text}\n`)
    this.mails.unshift({ ...mail, sentAt: new Date() })
    this.mails.length = Math.min(this.mails.length, mostKept)
  }
}
