import { provider } from '#core/container.ts'
import { CurrentRun } from '#core/current-run.ts'
import { offlineEnginesProvider } from '#core/engine/offline-engines.ts'
import { trainingModelsProvider } from '#core/engine/weights/training-model.ts'
import { oneAtATime } from '#core/single-flight.ts'
import { logFailure } from '../data/training-store.ts'
import { type OpenSession, sessionOpener, type TrainingEngineSession } from './session.ts'

/**
 * The engine of one screen. It is opened when first needed, does one thing after another, and is started anew after a
 * failure. What was asked before `abandon` comes to nothing.
 */
export class TrainingEngine {
  private session: TrainingEngineSession | undefined
  private readonly runs = new CurrentRun()
  private isCurrent = this.runs.begin()
  private readonly inTurn = oneAtATime()

  constructor(private readonly open: OpenSession) {}

  /** Answers nothing when the engine can't do it, or nobody wants to know any more. */
  run<T>(task: (session: TrainingEngineSession) => Promise<T>, { attempts = 2 } = {}): Promise<T | undefined> {
    const { isCurrent } = this
    return this.inTurn(async () => {
      for (let attempt = 0; attempt < attempts && isCurrent(); attempt++) {
        const session = await this.ready()
        if (!session || !isCurrent()) return undefined
        try {
          const result = await task(session)
          return isCurrent() ? result : undefined
        } catch (error) {
          logFailure(`Training.engine attempt ${attempt}`)(error)
          await this.release()
        }
      }
      return undefined
    })
  }

  /** Whether an engine is there; starts one if need be. */
  async prepare(): Promise<boolean> {
    return (await this.run(async () => true, { attempts: 1 })) ?? false
  }

  /** Ends the search that runs with what it has found. */
  interrupt(): void {
    this.session?.interrupt()
  }

  /** Nothing that was asked for until now matters any more. */
  abandon(): void {
    this.isCurrent = this.runs.begin()
    this.interrupt()
  }

  /** Lets others on the device have the engine; the next task opens it again. */
  close(): Promise<void> {
    this.abandon()
    return this.inTurn(() => this.release())
  }

  private async ready(): Promise<TrainingEngineSession | undefined> {
    try {
      this.session ??= await this.open()
    } catch (error) {
      logFailure('Training.engine start')(error)
    }
    return this.session
  }

  private async release() {
    const { session } = this
    this.session = undefined
    await session?.close().catch(logFailure('Training.engine end'))
  }
}

export const openTrainingSessionProvider = provider<OpenSession>((get) =>
  sessionOpener(get(trainingModelsProvider), get(offlineEnginesProvider)),
)
