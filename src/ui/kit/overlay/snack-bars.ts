import { makeAutoObservable } from 'mobx'
import { provider } from '#core/container.ts'

export interface SnackBar {
  readonly lines: readonly string[]
  readonly action?: { readonly label: string; readonly run: () => void }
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

  show(message: string | readonly string[], action?: SnackBar['action']): void {
    clearTimeout(this.timer)
    this.current = { lines: typeof message === 'string' ? [message] : message, action }
    this.timer = setTimeout(this.dismiss, (action ? secondsShownWithAction : secondsShown) * 1000)
  }

  dismiss(): void {
    clearTimeout(this.timer)
    this.current = undefined
  }
}

export const snackBarsProvider = provider(() => new SnackBars())
