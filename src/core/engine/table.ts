import { CurrentRun } from '../current-run.ts'
import type { GameRecord } from '../go/game-record.ts'
import { oneAtATime } from '../single-flight.ts'
import { type EngineSeat, SeatedEngine } from './seated-engine.ts'

export interface EngineWish {
  /** Aborted when nobody wants the engine any more. */
  readonly signal: AbortSignal
  /** Called when others on the device wait for the engine that was found. */
  giveWay(): void
}

/** Gets an engine, or fails. It may wait for others on the device. */
export type FindEngine = (wish: EngineWish) => Promise<EngineSeat>

/**
 * Where one screen asks the engine. It is fetched when first needed, hears one question after another, and is started
 * anew after a failure. Between two questions another screen can have it. What was asked before `abandon` comes to nothing.
 *
 *     const table = new EngineTable(findEngine)
 *     const analysis = await table.ask(game, (engine) => engine.analyse('black', 50))
 */
export class EngineTable {
  /** Why the last question came to nothing. */
  failure: unknown
  private seated: SeatedEngine | undefined
  private readonly runs = new CurrentRun()
  private isCurrent = this.runs.begin()
  private fetching = new AbortController()
  private readonly inTurn = oneAtATime()

  constructor(
    private readonly find: FindEngine,
    /** For the log. */
    private readonly name = 'Engine',
  ) {}

  /** Shows the engine where a game stands, and asks. Nothing when it can't answer, or nobody wants to know any more. */
  ask<T>(
    game: GameRecord,
    question: (engine: SeatedEngine) => Promise<T>,
    { attempts = 2 } = {},
  ): Promise<T | undefined> {
    return this.run(async (engine) => {
      await engine.show(game)
      return question(engine)
    }, attempts)
  }

  /** Whether an engine is there; starts one if need be. */
  async prepare(): Promise<boolean> {
    return (await this.run(async () => true, 1)) ?? false
  }

  /** Ends the search that runs with what it has found. */
  interrupt(): void {
    this.seated?.interrupt()
  }

  /** Nothing that was asked until now matters any more. */
  abandon(): void {
    this.isCurrent = this.runs.begin()
    this.interrupt()
  }

  /** Lets others on the device have the engine after what is asked by now; the next question fetches it again. */
  rest(): Promise<void> {
    return this.inTurn(() => this.release())
  }

  /** Lets go of the engine at once: nobody waits for an answer any more. */
  close(): Promise<void> {
    this.abandon()
    this.fetching.abort()
    this.fetching = new AbortController()
    return this.rest()
  }

  private run<T>(task: (engine: SeatedEngine) => Promise<T>, attempts: number): Promise<T | undefined> {
    const { isCurrent, fetching } = this
    return this.inTurn(async () => {
      for (let attempt = 0; attempt < attempts && isCurrent(); attempt++) {
        const engine = await this.seat(fetching.signal)
        if (!engine || !isCurrent()) return undefined
        try {
          const answer = await task(engine)
          return isCurrent() ? answer : undefined
        } catch (error) {
          this.note(`attempt ${attempt}`, error)
          await this.release()
        }
      }
      return undefined
    })
  }

  private async seat(signal: AbortSignal): Promise<SeatedEngine | undefined> {
    try {
      this.seated ??= new SeatedEngine(await this.find({ signal, giveWay: () => void this.rest() }))
    } catch (error) {
      if (!signal.aborted) this.note('start', error)
    }
    return this.seated
  }

  private async release() {
    const { seated } = this
    this.seated = undefined
    await seated?.leave().catch((error) => this.note('end', error))
  }

  private note(when: string, error: unknown) {
    this.failure = error
    console.debug(`${this.name} ${when}: ${error}`)
  }
}
