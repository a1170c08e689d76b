import type { TrainingGame } from '../data/training-game.ts'
import { logFailure, type TrainingStore } from '../data/training-store.ts'
import type { TrainingSnapshot } from './launch.ts'

export type GameStore = Pick<TrainingStore, 'readSavedGameFile' | 'writeCurrentGame'>

/**
 * The place on the disk for the one unfinished game. A game that began in the middle of another one takes it only while
 * it is free, and clears it when the player leaves.
 */
export class GameFile {
  private isOurs: Promise<boolean> | undefined

  constructor(
    private readonly store: GameStore | undefined,
    private readonly launch: TrainingSnapshot,
  ) {}

  async save(game: TrainingGame): Promise<void> {
    const { config, human, moves, practice, copiedMoves, isOver } = game
    const isWorthIt = !isOver && moves.length > copiedMoves
    await this.write(isWorthIt ? { config, human, moves, practice, copiedMoves, savedAt: new Date() } : undefined)
  }

  async leave(game: TrainingGame): Promise<void> {
    if (this.launch.copiedMoves && !game.isOver) await this.write(undefined)
  }

  private async write(saved: Parameters<GameStore['writeCurrentGame']>[0]) {
    try {
      this.isOurs ??= this.isFree()
      if (await this.isOurs) await this.store?.writeCurrentGame(saved)
    } catch (error) {
      logFailure('Training.snapshot')(error)
    }
  }

  private async isFree(): Promise<boolean> {
    const { copiedMoves = 0, savedAt } = this.launch
    if (copiedMoves === 0 || savedAt) return true
    // Who can't look does not write.
    return (
      this.store?.readSavedGameFile().then(
        (game) => game === undefined,
        () => false,
      ) ?? false
    )
  }
}
