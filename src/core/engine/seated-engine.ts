import type { GameRecord, RecordMove } from '../go/game-record.ts'
import type { BoardPoint, StoneColor } from '../go/stone.ts'
import { boardPointOf, type EngineAnalysis } from './analysis.ts'
import type { EngineClient, EngineOwnership } from './engine-client.ts'

/** An open engine, and how long it thinks of a move at its usual strength. Whoever has it gives it back. */
export interface EngineSeat {
  readonly engine: Pick<EngineClient, 'reset' | 'play' | 'undo' | 'chooseMove' | 'analyse' | 'ownership' | 'interrupt'>
  readonly visits: number
  release(): Promise<void>
}

export interface EngineMove {
  /** Missing for a pass. */
  readonly point?: BoardPoint | undefined
  readonly resign: boolean
}

/** More moves than these are not taken back one by one. */
const mostUndos = 8

/** An engine that remembers which game it looks at. */
export class SeatedEngine {
  private game: GameRecord | undefined
  private readonly played: RecordMove[] = []

  constructor(private readonly seat: EngineSeat) {}

  get visits(): number {
    return this.seat.visits
  }

  /** Enough for a quick look at a position. */
  get quickVisits(): number {
    return this.visits >= 1 && this.visits < 50 ? this.visits : 50
  }

  /** Puts up the position that a game has reached, with as few commands as it takes. */
  async show(game: GameRecord): Promise<void> {
    const { engine } = this.seat
    const { size, rules, komi, firstStones, moves } = game
    const known = this.countKnown(moves)
    if (this.game && isSameGame(this.game, game) && this.played.length - known <= mostUndos) {
      while (this.played.length > known) {
        await engine.undo()
        this.played.pop()
      }
    } else {
      this.game = undefined
      this.played.length = 0
      await engine.reset(size, rules, komi)
      for (const { color, column, row } of firstStones) await engine.play(color, { column, row })
      this.game = game
    }
    for (const { color, point } of moves.slice(this.played.length)) {
      await engine.play(color, point)
      this.played.push({ color, point })
    }
  }

  /** What the engine thinks at its full strength, for the side to move. */
  analyse(color: StoneColor, visits: number, candidates = 1): Promise<EngineAnalysis> {
    return this.seat.engine.analyse(color, visits, { moves: candidates })
  }

  /** Whose each point is in the end, when this side is to move. */
  ownership(color: StoneColor): Promise<EngineOwnership> {
    return this.seat.engine.ownership(this.game!.size, color)
  }

  /** The engine moves as somebody of the strength that the visits stand for. */
  async chooseMove(color: StoneColor, visits: number): Promise<EngineMove> {
    const choice = await this.seat.engine.chooseMove(color, visits)
    const point = boardPointOf(choice)
    // On the engine's board a resignation is a pass.
    this.played.push({ color, point })
    return { point, resign: choice.resign }
  }

  /** The moves that come to the mind of somebody of this strength, each as often as it does. */
  async listIdeas(color: StoneColor, visits: number, tries: number): Promise<(BoardPoint | undefined)[]> {
    const { engine } = this.seat
    const ideas: (BoardPoint | undefined)[] = []
    while (ideas.length < tries) {
      ideas.push(boardPointOf(await engine.chooseMove(color, visits)))
      await engine.undo()
    }
    return ideas
  }

  interrupt(): void {
    this.seat.engine.interrupt()
  }

  leave(): Promise<void> {
    return this.seat.release()
  }

  /** How many of these moves stand on the engine's board already. */
  private countKnown(moves: readonly RecordMove[]): number {
    const different = this.played.findIndex((move, index) => !isSameMove(move, moves[index]))
    return different < 0 ? this.played.length : different
  }
}

const isSameMove = ({ color, point }: RecordMove, other: RecordMove | undefined) =>
  color === other?.color && point?.column === other.point?.column && point?.row === other.point?.row

const isSameGame = (a: GameRecord, b: GameRecord) =>
  a.size === b.size &&
  a.rules === b.rules &&
  a.komi === b.komi &&
  a.firstStones.length === b.firstStones.length &&
  a.firstStones.every((stone, index) => {
    const other = b.firstStones[index]!
    return stone.color === other.color && stone.column === other.column && stone.row === other.row
  })
