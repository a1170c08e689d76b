import { Alarm } from '#core/alarm.ts'

const tick = 100

/** A tap so soon after something went on by itself was meant for what stood there before. */
const lateTap = 800

/** Goes on by hand, or by itself after a while. */
export class AutoNext {
  private readonly alarm = new Alarm()
  private wentOnAt = Number.NEGATIVE_INFINITY

  constructor(
    private readonly goOn: () => void,
    /** Whether something else comes first, when it has been waited for so long. */
    private readonly mustWait: (waited: number) => boolean,
  ) {}

  after(milliseconds: number, waited = 0): void {
    this.alarm.set(milliseconds, () => {
      if (this.mustWait(waited)) return this.after(tick, waited + tick)
      this.goOn()
      this.wentOnAt = performance.now()
    })
  }

  clear(): void {
    this.alarm.clear()
  }

  tap(): void {
    if (performance.now() - this.wentOnAt >= lateTap) this.goOn()
  }
}
