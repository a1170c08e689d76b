export interface Mail {
  readonly to: string
  readonly subject: string
  readonly text: string
}

const mostKept = 100

/** Where a development server's mails end up: in its log and on a page of its own. */
export class Outbox {
  readonly mails: (Mail & { readonly sentAt: Date })[] = []

  send(mail: Mail): void {
    console.log(`Mail to ${mail.to}: ${mail.subject}\n${mail.text}\n`)
    this.mails.unshift({ ...mail, sentAt: new Date() })
    this.mails.length = Math.min(this.mails.length, mostKept)
  }
}
