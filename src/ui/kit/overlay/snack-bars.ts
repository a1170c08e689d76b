import { action, makeAutoObservable } from 'mobx'
import { provider } from '#core/container.ts'
import type { Sayable } from '#core/l10n/say.ts'

export interface SnackBar {
  readonly what: Sayable
  /** What a tap on its button does. */
  readonly run: (() => void) | undefined
  readonly label: Sayable
  /** Where there is something to decline. */
  readonly decline?: () => void
}

/** Short messages at the foot of the screen. A new one takes the place of the last; a question waits beneath them. */
export class SnackBars {
  private passing: SnackBar | undefined
  private question: SnackBar | undefined
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    makeAutoObservable<this, 'timer'>(this, { timer: false }, { autoBind: true, deep: false })
  }

  get current(): SnackBar | undefined {
    return this.passing ?? this.question
  }

  /** With something to run it has a button. */
  show(what: Sayable, run?: () => void, label: Sayable = 'retry', seconds = 4): void {
    clearTimeout(this.timer)
    this.passing = { what, run, label }
    this.timer = setTimeout(this.dismiss, seconds * 1000)
  }

  dismiss(): void {
    clearTimeout(this.timer)
    this.passing = undefined
  }

  /** Stands until the returned function takes it away. */
  ask(question: SnackBar): () => void {
    this.question = question
    return action(() => {
      if (this.question === question) this.question = undefined
    })
  }
}

export const snackBarsProvider = provider(() => new SnackBars())
