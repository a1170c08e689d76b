import type { RecordMove } from '../go/game-record.ts'
import { handicapPoints } from '../go/handicap.ts'
import type { GameRule } from '../go/rules.ts'
import type { StoneColor } from '../go/stone.ts'
import { oneAtATime } from '../single-flight.ts'
import { boardPointOf, type EngineAnalysis } from './analysis.ts'
import type { AnalysisLimits, EngineClient, EngineMoveChoice, EngineOwnership } from './engine-client.ts'
import { KatagoEngineException, KatagoUnavailableException } from './exceptions.ts'
import type { OfflineEngineLease, OfflineEngines } from './offline-engines.ts'
import {
  defaultOfflineAiGrades,
  gradeOfLevel,
  type OfflineAiGrade,
  type OfflineAiGradeTable,
  type OfflineAiLevel,
} from './weights/grades.ts'

/** What the engine's board depends on beside the moves. */
export interface EngineGame {
  readonly size: number
  readonly handicap: number
  readonly rules: GameRule
  readonly komi: number
}

/** Answers the moves of one coach game. It keeps its engine, and with it the lock, until `discardEngine`. */
export class CoachEngineDriver {
  /** Why there is no engine. */
  lastError: string | undefined
  weightsMissing = false
  private running: { readonly lease: OfflineEngineLease; readonly grade: OfflineAiGrade } | undefined
  /** What the engine's board shows. */
  private synced: { readonly game: EngineGame; readonly moves: RecordMove[] } | undefined
  private readonly inOrder = oneAtATime()

  constructor(
    private readonly engines: OfflineEngines,
    private readonly grades: OfflineAiGradeTable = defaultOfflineAiGrades,
  ) {}

  /** Whether an engine of this strength is ready now. Calls wait for earlier ones. */
  ensureEngine(level: OfflineAiLevel): Promise<boolean> {
    return this.inOrder(() => this.prepare(level))
  }

  private async prepare(level: OfflineAiLevel): Promise<boolean> {
    const grade = gradeOfLevel(this.grades, level)
    if (this.running?.grade.id === grade.id && !this.running.lease.engine.isReleased) return true
    await this.release()
    if (await this.open(grade)) return true
    // A saved game may remember a file that is gone, or that this engine can't read any more: it goes on with today's.
    const today = gradeOfLevel(await this.engines.currentGrades(), level)
    return today.file !== grade.file && this.open({ ...today, id: grade.id })
  }

  private async open(grade: OfflineAiGrade): Promise<boolean> {
    const path = await this.engines.weights.existingWeightsPath(grade.file)
    this.weightsMissing = !path
    if (!path) {
      this.lastError = `权重尚未下载: ${grade.file}`
      return false
    }
    try {
      this.running = { lease: await this.engines.openOfflineEngine(path, grade.visits), grade }
      this.lastError = undefined
      return true
    } catch (error) {
      if (!(error instanceof KatagoEngineException || error instanceof KatagoUnavailableException)) throw error
      this.lastError = error.message
      return false
    }
  }

  /** The engine's move after these, or nothing when it has none to give; `lastError` then says why. */
  engineMove(
    color: StoneColor,
    level: OfflineAiLevel,
    game: EngineGame,
    moves: readonly RecordMove[],
    seconds = 0,
  ): Promise<EngineMoveChoice | undefined> {
    return this.ask(level, game, moves, async (engine, known, grade) => {
      const choice = await engine.chooseMove(color, Math.max(grade.visits, 2), seconds)
      known.push({ color, point: boardPointOf(choice) })
      return choice
    })
  }

  /** What the engine thinks of the position, at its full strength whatever the level; the board stays as it is. */
  analyse(
    color: StoneColor,
    level: OfflineAiLevel,
    game: EngineGame,
    moves: readonly RecordMove[],
    visits: number,
    limits: AnalysisLimits = {},
  ): Promise<EngineAnalysis | undefined> {
    return this.ask(level, game, moves, (engine) => engine.analyse(color, visits, limits))
  }

  /** Whose each point is in the end, when `color` is to move. */
  ownership(
    color: StoneColor,
    level: OfflineAiLevel,
    game: EngineGame,
    moves: readonly RecordMove[],
  ): Promise<EngineOwnership | undefined> {
    return this.ask(level, game, moves, (engine) => engine.ownership(game.size, color))
  }

  private async ask<T>(
    level: OfflineAiLevel,
    game: EngineGame,
    moves: readonly RecordMove[],
    question: (engine: EngineClient, known: RecordMove[], grade: OfflineAiGrade) => Promise<T>,
  ): Promise<T | undefined> {
    if (!(await this.ensureEngine(level)) || !this.running) return undefined
    const { lease, grade } = this.running
    try {
      return await question(lease.engine, await this.syncEngine(lease.engine, game, moves), grade)
    } catch (error) {
      if (!(error instanceof KatagoEngineException)) throw error
      this.lastError = error.message
      await this.inOrder(async () => this.running?.lease === lease && this.release())
      return undefined
    }
  }

  /** Ends the engine's thinking; its move then comes at once. */
  interrupt(): void {
    this.running?.lease.engine.interrupt()
  }

  /** Lets go of the engine, so that others can have one; the next move starts it again. */
  discardEngine(): Promise<void> {
    return this.inOrder(() => this.release())
  }

  private async release() {
    const { running } = this
    this.running = undefined
    this.synced = undefined
    await running?.lease.release()
  }

  /** Tells the engine what it does not know yet of the game, or all of it when it knows another one. */
  private async syncEngine(
    engine: EngineClient,
    game: EngineGame,
    moves: readonly RecordMove[],
  ): Promise<RecordMove[]> {
    if (!this.synced || !sameGame(this.synced.game, game) || !beginsWith(moves, this.synced.moves)) {
      await engine.reset(game.size, game.rules, game.komi)
      this.synced = { game, moves: [] }
      for (const point of handicapPoints(game.size, game.handicap)) await engine.play('black', point)
    }
    const known = this.synced.moves
    for (const move of moves.slice(known.length)) {
      await engine.play(move.color, move.point)
      known.push(move)
    }
    return known
  }
}

const sameGame = (a: EngineGame, b: EngineGame) =>
  a.size === b.size && a.handicap === b.handicap && a.rules === b.rules && a.komi === b.komi

const beginsWith = (moves: readonly RecordMove[], start: readonly RecordMove[]) =>
  start.length <= moves.length &&
  start.every(({ color, point }, index) => {
    const move = moves[index]!
    return move.color === color && move.point?.column === point?.column && move.point?.row === point?.row
  })
