import { microsecondsNow } from '#core/ids.ts'
import { Task } from '#core/task.ts'
import type { AssessmentGame, RankAssessmentService } from './assessment-service.ts'

const keyFor = (opponentId: string) =>
  `rank-ai-${opponentId.slice(0, 12)}-${microsecondsNow()}-${Math.floor(Math.random() * (2 ** 31 - 1))}`

/** Begins games of the test, one at a time. One that could not begin is the same game when it is tried again. */
export class ChallengeStart {
  /** Named by the opponent. */
  readonly starting = new Task<string>()
  private readonly keys = new Map<string, string>()

  constructor(private readonly service: Pick<RankAssessmentService, 'start'>) {}

  start(): () => void {
    return this.starting.leave
  }

  /** The game, unless it could not begin or the player has left meanwhile. */
  async begin(opponentId: string): Promise<AssessmentGame | undefined> {
    const key = this.keys.get(opponentId) ?? keyFor(opponentId)
    this.keys.set(opponentId, key)
    let game: AssessmentGame | undefined
    const isDone = await this.starting.run(async () => {
      game = await this.service.start(opponentId, key)
      this.keys.delete(opponentId)
    }, opponentId)
    return isDone ? game : undefined
  }
}
