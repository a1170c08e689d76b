import { makeAutoObservable, runInAction } from 'mobx'
import type { BoardPosition } from '#core/go/board-position.ts'
import type { PlayedMove } from '#core/go/game-position.ts'
import type { GameRecord, RecordMove } from '#core/go/game-record.ts'
import { LocalGame } from '#core/go/local-game.ts'
import { type BoardPoint, opponentOf, type StoneColor } from '#core/go/stone.ts'
import { ulid } from '#core/ids.ts'
import { FormatError } from '#core/json.ts'
import { handicapStonesOf, komiOf, type TrainingConfig } from './config.ts'

export type TrainingEnd = 'score' | 'resign' | 'suddenDeath'

/** How a game ended. Totals are there once it was counted. */
export interface TrainingGameEnd {
  readonly endedBy?: TrainingEnd | undefined
  readonly winner?: StoneColor | undefined
  readonly black?: number | undefined
  readonly white?: number | undefined
}

/** All that a review of a finished game needs to know. */
export interface TrainingReviewInput {
  /** However often it is reviewed, it is one game. */
  readonly id: string
  readonly config: TrainingConfig
  readonly human: StoneColor
  readonly moves: readonly RecordMove[]
  readonly end: TrainingGameEnd
  /** So many moves at the start were taken over from another game. */
  readonly copiedMoves: number
}

/** A game against the engine: a game of two on this device that one big mistake may end, and that may begin in the middle. */
export class TrainingGame {
  /** A move that lost too much has ended the game; this side made it. */
  suddenDeathOf: StoneColor | undefined
  /** The game went on after such an end: mistakes are no longer looked for. */
  practice = false
  /** Another one once the game goes on from somewhere else. */
  private id = ulid()
  private game: LocalGame

  constructor(
    readonly config: TrainingConfig,
    readonly human: StoneColor,
    moves: readonly RecordMove[] = [],
    /** The first moves that can't be taken back. */
    public copiedMoves = 0,
  ) {
    this.game = replay(config, moves)
    this.copiedMoves = Math.min(copiedMoves, moves.length)
    makeAutoObservable(this, { config: false, human: false }, { autoBind: true, deep: false })
  }

  get local(): LocalGame {
    return this.game
  }

  get board(): BoardPosition {
    return this.game.board
  }

  get moves(): readonly PlayedMove[] {
    return this.game.moves
  }

  get toPlay(): StoneColor {
    return this.game.toPlay
  }

  get record(): GameRecord {
    return this.game.record
  }

  get isOver(): boolean {
    return this.game.isFinished || this.suddenDeathOf !== undefined
  }

  get isHumansTurn(): boolean {
    return !this.isOver && this.toPlay === this.human
  }

  get isEnginesTurn(): boolean {
    return !this.isOver && this.toPlay !== this.human
  }

  get end(): TrainingGameEnd {
    const { isFinished, resignedBy, winner, points } = this.game
    if (this.suddenDeathOf) return { endedBy: 'suddenDeath', winner: opponentOf(this.suddenDeathOf) }
    return { endedBy: isFinished ? (resignedBy ? 'resign' : 'score') : undefined, winner, ...points }
  }

  get reviewInput(): TrainingReviewInput {
    const { id, config, human, moves, end, copiedMoves } = this
    return { id, config, human, moves: moves.map(({ color, point }) => ({ color, point })), end, copiedMoves }
  }

  play(point: BoardPoint): boolean {
    return !this.isOver && this.game.play(point)
  }

  /** Whether the next pass has the game counted. */
  get isNextPassLast(): boolean {
    return this.game.isNextPassLast
  }

  /** A pass that ends the game has it counted without the dead stones. */
  pass(deadStones: readonly BoardPoint[] = []): void {
    if (!this.isOver) this.game.pass(deadStones)
  }

  resign(color: StoneColor): void {
    if (!this.isOver) this.game.resign(color)
  }

  /** The side that moved last has lost too much with it. */
  endBySuddenDeath(): void {
    if (!this.isOver) this.suddenDeathOf = opponentOf(this.toPlay)
  }

  /** The game goes on as if the move had not been made, without such an end from now on. */
  retryAfterSuddenDeath(): void {
    if (!this.suddenDeathOf) return
    this.suddenDeathOf = undefined
    this.takeBack(1)
    this.practice = true
  }

  takeBack(count: number): boolean {
    this.id = ulid()
    return count > 0 && this.moves.length - count >= this.copiedMoves && this.game.takeBack(count)
  }

  /** From these moves once more. */
  restart(moves: readonly RecordMove[] = []): void {
    this.id = ulid()
    this.game = replay(this.config, moves)
    this.copiedMoves = moves.length
    this.suddenDeathOf = undefined
    this.practice = false
  }
}

/** Views look at stored games while they are drawn: playing those through is no change that they have to hear of. */
const replay = (config: TrainingConfig, moves: readonly RecordMove[]) => runInAction(() => playThrough(config, moves))

function playThrough(config: TrainingConfig, moves: readonly RecordMove[]): LocalGame {
  const { boardSize: size, handicap, rules } = config
  const game = new LocalGame({ size, handicap, rules, komi: komiOf(config) }, handicapStonesOf(config))
  for (const { color, point } of moves) {
    if (game.isFinished || color !== game.toPlay) throw new FormatError('Move out of turn')
    if (!point) game.pass()
    else if (!game.play(point)) throw new FormatError('Move does not replay')
  }
  return game
}
