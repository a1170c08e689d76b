import { AsyncLocalStorage, createHook } from 'node:async_hooks'
import { setImmediate as hearEverybody } from 'node:timers/promises'
import { Refusal } from '../refusal.ts'
import { Scarce } from '../turns.ts'

/** All requests are answered on one thread: what one caller takes of it, the others wait for. */
const windowMs = 10_000
const usualMs = 4000
/** What a caller asks beyond this waits for the caller's own answers, not for everybody's. */
const mostAtOnce = 8
const mostWaiting = 200
/** Short answers need no turns. */
const momentMs = 5

interface Account {
  usedMs: number
  readonly answers: Scarce
}

const current = new AsyncLocalStorage<Account>()
let depth = 0
let since = 0

/** Counts everything that runs for an account, also after it has waited for the database. */
const clock = createHook({
  before() {
    if (depth++ === 0) since = performance.now()
  },
  after() {
    if (depth === 0 || --depth > 0) return
    const account = current.getStore()
    if (account) account.usedMs += performance.now() - since
  },
})

/** How long each caller has kept the thread busy lately. Whoever took too much of it waits. */
export class ThreadTime {
  private readonly accounts = new Map<string, Account>()
  private readonly beginning = new Scarce(1)
  private heardAt?: number
  private hearing?: NodeJS.Immediate
  private endsAt = 0

  constructor(private readonly mostMs = usualMs) {
    clock.enable()
  }

  /** Runs the work at the caller's expense, when it is this caller's turn. A whole network only has to wait for its turns. */
  async run<T>(who: string, work: () => Promise<T>, isNetwork = false): Promise<T> {
    const account = this.accountOf(who)
    if (!isNetwork) this.admit(account)
    if (account.answers.waiting >= mostWaiting) throw this.tooMuch()
    return account.answers.lend(() =>
      current.run(account, async () => {
        await undefined // What follows counts for the account.
        if (this.isBusy()) await this.turn()
        if (!isNetwork) this.admit(account)
        return work()
      }),
    )
  }

  /** From here on, and in all that follows from it, the caller pays. */
  enter(who: string): void {
    const account = this.accountOf(who)
    this.admit(account)
    current.enterWith(account)
  }

  /** Whether answers have begun for a while since everybody was heard. */
  private isBusy(): boolean {
    this.heardAt ??= performance.now()
    this.hearing ??= setImmediate(() => {
      this.heardAt = undefined
      this.hearing = undefined
    })
    return performance.now() - this.heardAt > momentMs
  }

  /** Those who wait begin one after the other, and everybody is heard whenever that took a moment. */
  private turn(): Promise<void> {
    return this.beginning.lend(async () => {
      while (this.isBusy()) await hearEverybody()
    })
  }

  private admit({ usedMs }: Account): void {
    if (usedMs > this.mostMs) throw this.tooMuch()
  }

  private accountOf(who: string): Account {
    const now = performance.now()
    if (now >= this.endsAt) this.beginAnew(now)
    const account = this.accounts.get(who) ?? { usedMs: 0, answers: new Scarce(mostAtOnce) }
    this.accounts.set(who, account)
    return account
  }

  private tooMuch(): Refusal {
    const retryAfterSeconds = Math.max(Math.ceil((this.endsAt - performance.now()) / 1000), 1)
    return new Refusal('RATE_LIMITED', 'Too much was asked for', { httpStatus: 429, retryAfterSeconds })
  }

  private beginAnew(now: number): void {
    this.endsAt = now + windowMs
    for (const [who, account] of this.accounts) {
      // A live connection goes on counting for the same one.
      if (account.usedMs === 0 && !account.answers.isLent) this.accounts.delete(who)
      account.usedMs = 0
    }
  }
}
