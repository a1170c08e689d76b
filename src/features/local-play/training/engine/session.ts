import { boardPointOf, type EngineAnalysis } from '#core/engine/analysis.ts'
import type { EngineClient } from '#core/engine/engine-client.ts'
import type { OfflineEngineLease, OfflineEngines } from '#core/engine/offline-engines.ts'
import type { TrainingModels } from '#core/engine/weights/training-model.ts'
import type { RecordMove } from '#core/go/game-record.ts'
import { gameRulesWireName } from '#core/go/rules.ts'
import { type BoardPoint, pointNumber, type StoneColor } from '#core/go/stone.ts'
import { recordOf, type TrainingConfig } from '../data/config.ts'

/** What the engine's board depends on beside the moves. */
export type EngineGame = Pick<TrainingConfig, 'boardSize' | 'handicap' | 'handicapStones' | 'rules' | 'komi'>

/** What training needs of an engine. */
export type TrainingEngineClient = Pick<
  EngineClient,
  'reset' | 'play' | 'undo' | 'chooseMove' | 'analyse' | 'ownership' | 'interrupt'
>

/** More moves than these are not taken back one by one. */
const mostUndos = 8

/** An open engine that remembers which position it holds. Nobody else on the device has one until it is closed. */
export class TrainingEngineSession {
  private readonly played: RecordMove[] = []
  private game: string | undefined
  private closing: Promise<void> | undefined

  constructor(
    private readonly lease: { readonly engine: TrainingEngineClient; release(): Promise<void> },
    /** How much the model thinks of a move, as its maker advises. */
    readonly visits: number,
  ) {}

  /** Enough for a quick look at a position. */
  get quickVisits(): number {
    return this.visits >= 1 && this.visits < 50 ? this.visits : 50
  }

  /** Puts up the position after these moves, with as few commands as it takes. */
  async show(game: EngineGame, moves: readonly RecordMove[]): Promise<void> {
    const { engine } = this.lease
    const { size, rules, komi, firstStones } = recordOf(game, moves)
    const name = [size, gameRulesWireName(rules), komi, ...firstStones.map((stone) => pointNumber(stone, size))].join(
      '/',
    )
    const known = this.commonMovePrefix(moves)
    if (name === this.game && this.played.length - known <= mostUndos) {
      while (this.played.length > known) {
        await engine.undo()
        this.played.pop()
      }
    } else {
      this.game = undefined
      this.played.length = 0
      await engine.reset(size, rules, komi)
      for (const { color, ...point } of firstStones) await engine.play(color, point)
      this.game = name
    }
    for (const move of moves.slice(this.played.length)) await this.play(move.color, move.point)
  }

  analyse(color: StoneColor, visits: number, candidates = 1): Promise<EngineAnalysis> {
    return this.lease.engine.analyse(color, visits, { moves: candidates })
  }

  /** Whose each point is, row by row, when this side is to move. */
  async ownership(boardSize: number, color: StoneColor): Promise<readonly number[]> {
    return (await this.lease.engine.ownership(boardSize, color)).values
  }

  async play(color: StoneColor, point?: BoardPoint): Promise<void> {
    await this.lease.engine.play(color, point)
    this.played.push({ color, point })
  }

  /** The engine plays as somebody of the strength that the visits stand for. */
  async chooseMove(color: StoneColor, visits: number): Promise<TrainingAiMove> {
    const choice = await this.lease.engine.chooseMove(color, visits)
    const { resign } = choice
    const point = boardPointOf(choice)
    // On the engine's board a resignation is a pass.
    this.played.push({ color, point })
    return { point, resign }
  }

  /** The moves that come to the mind of somebody of this strength, each as often as it does. */
  async listIdeas(color: StoneColor, visits: number, tries: number): Promise<(BoardPoint | undefined)[]> {
    const { engine } = this.lease
    const ideas: (BoardPoint | undefined)[] = []
    while (ideas.length < tries) {
      ideas.push(boardPointOf(await engine.chooseMove(color, visits)))
      await engine.undo()
    }
    return ideas
  }

  interrupt(): void {
    this.lease.engine.interrupt()
  }

  close(): Promise<void> {
    this.closing ??= this.lease.release()
    return this.closing
  }

  /** How many of these moves the engine's board has seen already. */
  private commonMovePrefix(moves: readonly RecordMove[]): number {
    const different = this.played.findIndex(({ color, point }, index) => {
      const move = moves[index]
      return move?.color !== color || move.point?.column !== point?.column || move.point?.row !== point?.row
    })
    return different < 0 ? this.played.length : different
  }
}

export interface TrainingAiMove {
  /** Missing for a pass. */
  readonly point?: BoardPoint | undefined
  readonly resign: boolean
}

export type OpenSession = () => Promise<TrainingEngineSession>

/** Opens the strongest engine there is for training. */
export const sessionOpener =
  (models: TrainingModels, engines: OfflineEngines): OpenSession =>
  async () => {
    const model = await models.trainingModel()
    if (!model) throw new Error('Training model is not ready')
    const lease: OfflineEngineLease = await engines.openOfflineEngine(model.path, model.elo)
    return new TrainingEngineSession(lease, model.visits)
  }
