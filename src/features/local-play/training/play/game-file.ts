import { oneAtATime } from '#core/single-flight.ts'
import type { SavedTrainingGame } from '../data/stored-game.ts'
import type { TrainingGame } from '../data/training-game.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'
import type { TrainingSnapshot } from './launch.ts'

export type GameStore = Pick<TrainingStore, 'replaceCurrentGame' | 'writeFinishedGame' | 'noteWin'>

/**
 * The place on the disk for the one unfinished game. A game that began in the middle of another one takes it only while
 * it is free, and clears it when the player leaves.
 */
export class GameFile {
  /** What was saved later is not this page's game. */
  private known: Date
  /** It has ended here, and waits for its review. */
  private hasEnded = false
  private readonly inTurn = oneAtATime()

  constructor(
    private readonly store: GameStore | undefined,
    private readonly launch: TrainingSnapshot,
  ) {
    const { copiedMoves, savedAt } = launch
    this.known = savedAt ?? new Date(copiedMoves ? 0 : Date.now())
  }

  /** Answers the game that has the place by now, if it is not this one. */
  save(game: TrainingGame): Promise<SavedTrainingGame | undefined> {
    const { config, human, moves, practice, copiedMoves, isOver, end } = game
    if (end.winner === human && !copiedMoves) void this.store?.noteWin().catch(logFailure('Training.won'))
    this.keepEnd(game)
    const isWorthIt = !isOver && moves.length > copiedMoves
    return this.write(isWorthIt ? { config, human, moves, practice, copiedMoves, savedAt: new Date() } : undefined)
  }

  /** Nothing is lost when the app is closed before the review is there. Second tries and the shortest games are no loss. */
  private keepEnd({ isOver, moves, copiedMoves, reviewInput }: TrainingGame) {
    const hasEnded = isOver && moves.length > 10 && !copiedMoves
    if (hasEnded === this.hasEnded) return
    this.hasEnded = hasEnded
    // A new game leaves the last one waiting.
    if (moves.length === 0) return
    void this.store?.writeFinishedGame(hasEnded ? reviewInput : undefined).catch(logFailure('Training.finished'))
  }

  async leave(game: TrainingGame): Promise<void> {
    if (this.launch.copiedMoves && !game.isOver) await this.write(undefined)
  }

  private write(saved: SavedTrainingGame | undefined): Promise<SavedTrainingGame | undefined> {
    return this.inTurn(async () => {
      try {
        const other = await this.store?.replaceCurrentGame(saved, this.known)
        if (saved && !other) this.known = saved.savedAt
        return other
      } catch (error) {
        logFailure('Training.snapshot')(error)
        return undefined
      }
    })
  }
}
