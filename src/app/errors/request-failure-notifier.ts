import { makeAutoObservable } from 'mobx'
import type { Events } from '#core/events.ts'
import type { Sayable } from '#core/l10n/say.ts'
import type { ApiFailure } from '#core/net/failure.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'

export type RequestFailureDialog = Exclude<ApiFailure['kind'], 'client'>

const quietTime = 5000

const shortTexts: Readonly<Record<RequestFailureDialog, Sayable>> = {
  network: 'networkConnectionTimeoutPleaseTryAgain',
  server: 'serverTemporarilyUnavailable',
}

/** Tells the player of failed requests, one at a time and not over and over. */
export class RequestFailureNotifier {
  /** The dialog that is open. */
  dialog: RequestFailureDialog | undefined

  private readonly quietUntil = new Map<RequestFailureDialog, number>()

  constructor(
    private readonly failures: Events<ApiFailure>,
    private readonly lifecycle: Pick<Lifecycle, 'state'>,
    /** Without a page to lay it over there is no dialog, but a short message. */
    private readonly hasPage: () => boolean,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** A refused request needs no dialog: what the server said is shown, if it is fit for that. */
  start(showShortly: (what: Sayable) => void): () => void {
    return this.failures.listen(({ kind, message }) => {
      if (this.dialog || this.lifecycle.state !== 'resumed') return
      if (kind === 'client') return showShortly(message ? () => message : 'theRequestDidNotGoThrough')
      if (Date.now() < (this.quietUntil.get(kind) ?? 0)) return
      if (this.hasPage()) {
        this.dialog = kind
        return
      }
      this.rest(kind)
      showShortly(shortTexts[kind])
    })
  }

  closeDialog() {
    if (this.dialog) this.rest(this.dialog)
    this.dialog = undefined
  }

  private rest(kind: RequestFailureDialog) {
    this.quietUntil.set(kind, Date.now() + quietTime)
  }
}
