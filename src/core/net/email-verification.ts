import { singleFlight } from '../single-flight.ts'

/** Lets a refused request wait until the person has confirmed the e-mail address. */
export class EmailVerificationGate {
  /** Asks the person; false when nobody can be asked. Set by whoever has the dialog. */
  handler: (() => Promise<boolean>) | undefined

  /** Requests that are refused at the same time share one question. */
  readonly awaitEmailVerification = singleFlight(async () => (await this.handler?.()) ?? false)
}
