import { makeAutoObservable } from 'mobx'
import { Alarm } from './alarm.ts'

/**
 * Time that runs out, in steps that can be shown:
 *
 *     readonly clock = new Countdown(this.endTime)
 *     this.clock.start(60_000)   // then clock.seconds, hold(), goOn(), add(-5000), stop()
 *
 * By a clock that nobody can turn back. However late a timer comes, no time is won by it.
 */
export class Countdown {
  /** Milliseconds, in whole steps. */
  left = 0
  /** When the time is up; missing while it stands still. */
  private endsAt: number | undefined
  /** What was left when it was held, to the millisecond. */
  private held = 0
  private readonly alarm = new Alarm()

  constructor(
    private readonly onEnd: () => void,
    private readonly step = 1000,
  ) {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get seconds(): number {
    return Math.ceil(this.left / 1000)
  }

  get isRunning(): boolean {
    return this.endsAt !== undefined
  }

  start(milliseconds: number): void {
    this.held = milliseconds
    this.endsAt = undefined
    this.goOn()
  }

  hold(): void {
    if (this.endsAt === undefined) return
    this.held = Math.max(0, this.endsAt - performance.now())
    this.endsAt = undefined
    this.alarm.clear()
  }

  goOn(): void {
    if (this.endsAt !== undefined || this.held <= 0) return
    this.endsAt = performance.now() + this.held
    this.tick()
  }

  /** Gives time, or takes it: too much, and it is over at once. */
  add(milliseconds: number): void {
    if (this.endsAt === undefined) this.held = Math.max(0, this.held + milliseconds)
    else {
      this.endsAt += milliseconds
      this.tick()
    }
  }

  stop(): void {
    this.alarm.clear()
    this.endsAt = undefined
    this.held = 0
    this.left = 0
  }

  private tick() {
    const rest = this.endsAt! - performance.now()
    // A timer may ring a moment early.
    this.left = Math.max(0, Math.ceil((rest - 5) / this.step) * this.step)
    if (this.left > 0) {
      this.alarm.set(Math.max(1, rest - (this.left - this.step)), this.tick)
      return
    }
    this.stop()
    this.onEnd()
  }
}
