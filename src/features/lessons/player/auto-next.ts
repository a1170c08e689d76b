import { Alarm } from '#core/alarm.ts'

const tick = 100

/** Goes on by itself after a while. */
export class AutoNext {
  private readonly alarm = new Alarm()

  constructor(
    private readonly goOn: () => Promise<void> | void,
    /** Whether something else comes first, when it has been waited for so long. */
    private readonly mustWait: (waited: number) => boolean = () => false,
  ) {}

  after(milliseconds: number, waited = 0): void {
    this.alarm.set(milliseconds, () => {
      if (this.mustWait(waited)) this.after(tick, waited + tick)
      else void this.goOn()
    })
  }

  clear(): void {
    this.alarm.clear()
  }
}
