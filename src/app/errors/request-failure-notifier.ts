import { makeAutoObservable } from 'mobx'
import type { Events } from '#core/events.ts'
import type { ApiFailure } from '#core/net/failure.ts'
import type { Lifecycle } from '#core/platform/lifecycle.ts'

export type RequestFailureDialog = Exclude<ApiFailure['kind'], 'client'>

const quietTime = 5000

/** Tells the player of failed requests, one at a time and not over and over. */
export class RequestFailureNotifier {
  /** The dialog that is open. */
  dialog: RequestFailureDialog | undefined

  private readonly quietUntil = new Map<RequestFailureDialog, number>()

  constructor(
    private readonly failures: Events<ApiFailure>,
    private readonly lifecycle: Pick<Lifecycle, 'state'>,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** A refused request needs no dialog: `showRefusal` gets what the server said, if it is fit to be shown. */
  start(showRefusal: (message: string | undefined) => void): () => void {
    return this.failures.listen(({ kind, message }) => {
      if (this.dialog || this.lifecycle.state !== 'resumed') return
      if (kind === 'client') showRefusal(message)
      else this.openDialog(kind)
    })
  }

  closeDialog() {
    if (this.dialog) this.quietUntil.set(this.dialog, Date.now() + quietTime)
    this.dialog = undefined
  }

  private openDialog(kind: RequestFailureDialog) {
    if (Date.now() >= (this.quietUntil.get(kind) ?? 0)) this.dialog = kind
  }
}
