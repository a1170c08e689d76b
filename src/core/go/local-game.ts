import { makeAutoObservable } from 'mobx'
import { FormatError } from '../json.ts'
import { countBoard, pointsOf } from './board-count.ts'
import { BoardPosition } from './board-position.ts'
import { type PlayedMove, stonesLost } from './game-position.ts'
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
  board: BoardPosition
  moves: readonly PlayedMove[] = []
  toPlay: StoneColor
  resignedBy: StoneColor | undefined
  /** Both sides' points, once the game was counted. */
  points: Readonly<Record<StoneColor, number>> | undefined
  /** What was taken off before the count. */
  deadStones: readonly BoardPoint[] = []

  /** The board before each move. */
  private before: readonly BoardPosition[] = []
  private isCounted = false

  constructor(
    readonly settings: LocalGameSettings,
    readonly handicapStones: readonly BoardPoint[] = handicapPoints(settings.size, settings.handicap),
  ) {
    const { size, rules } = settings
    this.toPlay = this.firstPlayer
    this.board = new BoardPosition(size, { rules, stones: stonesOf(handicapStones), toPlay: this.firstPlayer })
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

  get isFinished(): boolean {
    return this.isCounted || this.resignedBy !== undefined
  }

  get lastMove(): PlayedMove | undefined {
    return this.moves.at(-1)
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
    if (this.isFinished) return false
    const board = BoardPosition.copyBoardFrom(this.board)
    const captured = board.placeStoneCaptures(point.column, point.row, this.toPlay)
    if (!captured) return false
    this.goOn(board, { color: this.toPlay, point, captured })
    return true
  }

  /** Whether the game is counted when the side to move passes. */
  get isNextPassLast(): boolean {
    return passesEndGame(this.settings.rules, this.passesInRow + 1, this.toPlay)
  }

  /** A pass that ends the game has it counted without these stones; where nobody names any, all are alive. */
  pass(deadStones: readonly BoardPoint[] = []): void {
    if (this.isFinished) return
    const isLast = this.isNextPassLast
    const board = BoardPosition.copyBoardFrom(this.board)
    const color = this.toPlay
    board.recordPass(color)
    this.goOn(board, { color, captured: [] })
    if (isLast) this.finishByCount(deadStones)
  }

  resign(color: StoneColor): void {
    if (!this.isFinished) this.resignedBy = color
  }

  /** Takes back so many moves of a game that goes on. */
  takeBack(count: number): boolean {
    const left = this.moves.length - count
    if (this.isFinished || left < 0) return false
    this.board = this.before[left]!
    this.before = this.before.slice(0, left)
    this.toPlay = this.moves[left]!.color
    this.moves = this.moves.slice(0, left)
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

  private goOn(board: BoardPosition, move: PlayedMove) {
    this.before = [...this.before, this.board]
    this.board = board
    this.moves = [...this.moves, move]
    this.toPlay = opponentOf(move.color)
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
