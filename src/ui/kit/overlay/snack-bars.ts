import { makeAutoObservable } from 'mobx'
import { provider } from '#core/container.ts'
import type { Sayable } from '#core/l10n/say.ts'

export interface SnackBar {
  readonly what: Sayable
  /** What a tap on its button does. */
  readonly run: (() => void) | undefined
  readonly label: Sayable
}

const secondsShown = 4
const secondsShownWithAction = 7

/** Short messages at the top of the screen. A new one takes the place of the one that stands. */
export class SnackBars {
  current: SnackBar | undefined
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor() {
    makeAutoObservable<this, 'timer'>(this, { timer: false }, { autoBind: true, deep: false })
  }

  /** With something to run it has a button. */
  show(what: Sayable, run?: () => void, label: Sayable = 'retry'): void {
    clearTimeout(this.timer)
    this.current = { what, run, label }
    this.timer = setTimeout(this.dismiss, (run ? secondsShownWithAction : secondsShown) * 1000)
  }

  dismiss(): void {
    clearTimeout(this.timer)
    this.current = undefined
  }
}

export const snackBarsProvider = provider(() => new SnackBars())
