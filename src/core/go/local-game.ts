import { makeAutoObservable } from 'mobx'
import { FormatError } from '../json.ts'
import { countBoard, pointsOf } from './board-count.ts'
import { BoardPosition } from './board-position.ts'
import { GamePosition, type PlayedMove, stonesLost } from './game-position.ts'
import type { GameRecord, RecordMove } from './game-record.ts'
import { handicapPoints } from './handicap.ts'
import { type GameRule, passesEndGame } from './rules.ts'
import { type BoardPoint, type Move, opponentOf, type StoneColor } from './stone.ts'

/** What a game on the device is played under. */
export interface LocalGameSettings {
  readonly size: number
  readonly handicap: number
  readonly rules: GameRule
  readonly komi: number
}

/** A game that ends earlier has no winner. */
const fewestMoves = 11

/** A game of two on this device, by the rules: whose turn it is, what stands on the board, and how it ends. */
export class LocalGame {
  resignedBy: StoneColor | undefined
  /** Both sides' points, once the game was counted. */
  points: Readonly<Record<StoneColor, number>> | undefined
  /** What was taken off before the count. */
  deadStones: readonly BoardPoint[] = []

  private position: GamePosition
  private isCounted = false

  constructor(
    readonly settings: LocalGameSettings,
    readonly handicapStones: readonly BoardPoint[] = handicapPoints(settings.size, settings.handicap),
  ) {
    const { size, rules } = settings
    const board = new BoardPosition(size, { rules, stones: stonesOf(handicapStones), toPlay: this.firstPlayer })
    this.position = new GamePosition(board, this.firstPlayer)
    makeAutoObservable(this, {}, { autoBind: true, deep: false })
  }

  /** Plays a stored game again; one that the rules don't allow throws. */
  static replay(
    settings: LocalGameSettings,
    moves: readonly RecordMove[],
    resignedBy?: StoneColor,
    deadStones?: readonly BoardPoint[],
  ): LocalGame {
    const game = new LocalGame(settings)
    for (const { color, point } of moves) {
      if (game.isFinished || color !== game.toPlay) throw new FormatError('Invalid teaching game turn')
      if (!point) game.pass(deadStones)
      else if (!game.play(point)) throw new FormatError('Invalid teaching game move')
    }
    if (resignedBy) {
      if (game.isFinished) throw new FormatError('Result conflicts with passes')
      game.resign(resignedBy)
    }
    return game
  }

  get board(): BoardPosition {
    return this.position.board
  }

  get moves(): readonly PlayedMove[] {
    return this.position.moves
  }

  get toPlay(): StoneColor {
    return this.position.toPlay
  }

  get isFinished(): boolean {
    return this.isCounted || this.resignedBy !== undefined
  }

  get lastMove(): PlayedMove | undefined {
    return this.position.move
  }

  get winner(): StoneColor | undefined {
    if (!this.isFinished || this.moves.length < fewestMoves) return undefined
    if (this.resignedBy) return opponentOf(this.resignedBy)
    const lead = this.points!.black - this.points!.white
    return Math.abs(lead) < 0.000001 ? undefined : lead > 0 ? 'black' : 'white'
  }

  get record(): GameRecord {
    const { settings, handicapStones, firstPlayer, moves } = this
    const { size, rules, komi } = settings
    return { size, rules, komi, firstStones: stonesOf(handicapStones), firstPlayer, moves }
  }

  /** Puts a stone of the side to move there, unless the rules refuse it. */
  play(point: BoardPoint): boolean {
    const next = this.isFinished ? undefined : this.position.after({ point })
    if (next) this.position = next
    return next !== undefined
  }

  /** Whether the game is counted when the side to move passes. */
  get isNextPassLast(): boolean {
    return passesEndGame(this.settings.rules, this.passesInRow + 1, this.toPlay)
  }

  /** A pass that ends the game has it counted without these stones; where nobody names any, all are alive. */
  pass(deadStones: readonly BoardPoint[] = []): void {
    if (this.isFinished) return
    const isLast = this.isNextPassLast
    this.position = this.position.after({})!
    if (isLast) this.finishByCount(deadStones)
  }

  resign(color: StoneColor): void {
    if (!this.isFinished) this.resignedBy = color
  }

  /** Takes back so many moves of a game that goes on. */
  takeBack(count: number): boolean {
    if (this.isFinished || count > this.moves.length) return false
    for (let taken = 0; taken < count; taken++) this.position = this.position.before!
    return true
  }

  /** How many of a side's stones were captured. */
  stonesLostBy(color: StoneColor): number {
    return stonesLost(this.moves, color)
  }

  get firstPlayer(): StoneColor {
    return this.handicapStones.length ? 'white' : 'black'
  }

  private get passesInRow(): number {
    return this.moves.length - 1 - this.moves.findLastIndex((move) => move.point)
  }

  private finishByCount(deadStones: readonly BoardPoint[]) {
    this.isCounted = true
    if (this.moves.length < fewestMoves) return
    this.deadStones = deadStones
    const { rules, komi } = this.settings
    const captured = { black: this.stonesLostBy('black'), white: this.stonesLostBy('white') }
    this.points = pointsOf(countBoard(this.board, deadStones), { rules, komi, captured })
  }
}

const stonesOf = (handicapStones: readonly BoardPoint[]): Move[] =>
  handicapStones.map((point) => ({ ...point, color: 'black' }))
