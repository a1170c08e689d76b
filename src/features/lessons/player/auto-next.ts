import { makeAutoObservable } from 'mobx'
import { Alarm } from '#core/alarm.ts'

const tick = 100
/** For so many milliseconds a tap was meant for the step before, or was the second of two on "Next". */
const lateTaps = { alone: 800, byTap: 400 }

/** Goes on by itself after a while. */
export class AutoNext {
  /** It has gone on just now: whoever taps still means what stood there before. */
  hasJustGone = false
  private readonly alarm = new Alarm()
  private readonly settled = new Alarm()

  constructor(
    private readonly goOn: () => Promise<void> | void,
    /** Whether something else comes first, when it has been waited for so long. */
    private readonly mustWait: (waited: number) => boolean = () => false,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  after(milliseconds: number, waited = 0): void {
    this.alarm.set(milliseconds, () => {
      if (this.mustWait(waited)) this.after(tick, waited + tick)
      else void this.now()
    })
  }

  now(): Promise<void> | void {
    return this.go(lateTaps.alone)
  }

  /** Somebody has tapped to go on. */
  tap(): Promise<void> | void {
    return this.go(lateTaps.byTap)
  }

  private go(settling: number) {
    this.hasJustGone = true
    this.settled.set(settling, () => {
      this.hasJustGone = false
    })
    return this.goOn()
  }

  clear(): void {
    this.alarm.clear()
  }
}
