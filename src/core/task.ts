import { makeAutoObservable, runInAction } from 'mobx'
import { CurrentRun } from './current-run.ts'
import { SayableError } from './net/explain.ts'
import { ApiRequestError } from './net/failure.ts'

/**
 * What a player has asked for. One thing runs at a time, and who leaves the page is not called back:
 *
 *     readonly saving = new Task()
 *     start() { return this.saving.leave }
 *     save() { return this.saving.run(() => this.profile.save(this.name)) }
 *
 *     if (await form.save()) navigation.back()
 */
export class Task<Name extends string = 'work'> {
  /** What runs now; everything else waits. */
  running: Name | undefined
  /** Why the last run came to nothing. */
  error: unknown

  private readonly runs = new CurrentRun()

  constructor() {
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  get isRunning(): boolean {
    return this.running !== undefined
  }

  /** Answers whether it is done and the player still here. Work that answers false was given up by the player. */
  async run(work: () => unknown, name = 'work' as Name): Promise<boolean> {
    if (this.isRunning) return false
    const isCurrent = this.runs.begin()
    this.running = name
    this.error = undefined
    try {
      return (await work()) !== false && isCurrent()
    } catch (error) {
      // The player reads one general sentence for all that nobody has thought of.
      if (!(error instanceof ApiRequestError || error instanceof SayableError)) console.error(error)
      runInAction(() => {
        this.error = error
      })
      return false
    } finally {
      runInAction(() => {
        this.running = undefined
      })
    }
  }

  /** The player has left: what still runs ends in silence. */
  leave(): void {
    this.runs.cancel()
  }
}
